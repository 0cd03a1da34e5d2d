// Runs inside the page of a composition that the editor plays, after zezed-sound.js: what WebKitGTK needs
// so that videos and long sounds move as soon as it is their turn.
(function () {
  'use strict';
  var SHORT = 6; // seconds; shorter sounds are played by zezed-sound.js
  var PICTURES = 2; // that a video has shown once it moves
  var MOVED = 0.5; // seconds after which a start has succeeded; the first ones are only guessed
  var LONGEST = 10000; // ms that it may take
  var CORRECTION = 0.3; // share of a speed below which a change only brings an element back in step
  var agent = navigator.userAgent;
  if (!/AppleWebKit/.test(agent) || /Chrom/.test(agent) || !/Linux/.test(agent)) return;

  var media = HTMLMediaElement.prototype;
  var time = Object.getOwnPropertyDescriptor(media, 'currentTime');
  var rate = Object.getOwnPropertyDescriptor(media, 'playbackRate');

  // A video that nobody draws keeps its first picture, and stands still when it is shown and played. So
  // the renderer's hidden ones are see-through instead.
  var style = document.createElement('style');
  var hidden = '[style*="visibility: hidden"]';
  var seeThrough = 'visibility:visible!important;opacity:0!important;pointer-events:none!important';
  style.textContent = 'video' + hidden + ',' + hidden + ' video{' + seeThrough + '}';
  document.documentElement.appendChild(style);

  // A change of the speed stops an element for a moment, and for good when it has only just started. The
  // renderer would correct the one with the next.
  Object.defineProperty(media, 'playbackRate', {
    configurable: true,
    enumerable: true,
    get: rate.get,
    set: function (to) {
      var own = Number(this.getAttribute('data-playback-rate')) || 1;
      if (Math.abs(to / own - 1) < CORRECTION) to = own;
      if (rate.get.call(this) !== to) rate.set.call(this, to);
    },
  });

  // The clock of a sound output runs from the moment that a file was read, also while it rests: what plays
  // for the first time stands still for as long as it has rested. Once it has played, it may rest for
  // ever. So it plays for a moment, unheard, as soon as it is there, and the page is told that it rests.

  function standsFirst(element) {
    var sounds = element.audioTracks && element.audioTracks.length > 0;
    var short = element.tagName === 'AUDIO' && element.duration <= SHORT;
    return sounds && !short && element.paused && !element.played.length;
  }

  function picturesOf(element) {
    return element.getVideoPlaybackQuality ? element.getVideoPlaybackQuality().totalVideoFrames : 0;
  }

  function prime(element) {
    var place = element.currentTime;
    var muted = element.muted;
    var sought = false;

    function fact(get, set) {
      return { configurable: true, enumerable: true, get: get, set: set };
    }
    function action(run) {
      return { configurable: true, enumerable: true, value: run };
    }
    var told = {
      paused: fact(function () {
        return true;
      }),
      seeking: fact(function () {
        return sought;
      }),
      currentTime: fact(
        function () {
          return place;
        },
        function (to) {
          place = Number(to) || 0;
          sought = true;
        },
      ),
      muted: fact(
        function () {
          return muted;
        },
        function (value) {
          muted = !!value;
        },
      ),
      pause: action(function () {}),
      play: action(function () {
        finish(true);
        return element.play();
      }),
    };
    function finish(plays) {
      clearInterval(looking);
      Object.keys(told).forEach(function (name) {
        delete element[name];
      });
      if (!plays) element.pause();
      element.muted = muted;
      if (!plays || sought) element.currentTime = place;
    }

    element.muted = true;
    element.play().catch(function () {});
    Object.defineProperties(element, told);
    var from = place;
    var shown = picturesOf(element);
    var end = performance.now() + LONGEST;
    var looking = setInterval(function () {
      var moves = time.get.call(element) >= from + MOVED || picturesOf(element) >= shown + PICTURES;
      if (moves || performance.now() > end) finish(false);
    }, 10);
  }

  function onData(event) {
    if (standsFirst(event.target)) prime(event.target);
  }
  document.addEventListener('loadeddata', onData, true);
})();
