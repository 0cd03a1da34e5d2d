// Runs inside the page of a composition that the editor plays, after zezed-frame.js. Each start of an
// audio element stalls the window for a moment, and a page may start dozens of short ones. So these are
// decoded once and played by Web Audio, at the place in the page's own sound graph where the element
// would have been. Everything else plays as before.
(function () {
  'use strict';
  var SHORT = 6; // seconds
  var MOST = 40 * 1024 * 1024; // bytes of decoded sound that are kept
  var FADE = 0.008; // seconds; a sound that ends at once clicks
  var create = window.AudioContext && AudioContext.prototype.createMediaElementSource;
  if (!create || !window.OfflineAudioContext || !window.fetch) return;

  // --- Files ------------------------------------------------------------------------------------------

  var files = {}; // address to {buffer} or, while it loads, {waiting: functions}
  var used = 0;
  var line = Promise.resolve(); // one after the other: there is time until somebody plays

  /** Calls `then(buffer)` when a file is decoded; with null when it cannot be. */
  function decoded(url, then) {
    var file = files[url];
    if (file && file.waiting) return void file.waiting.push(then);
    if (file) return void then(file.buffer);
    file = files[url] = { waiting: [then], buffer: null };
    function done(buffer) {
      var waiting = file.waiting;
      var size = buffer ? buffer.length * buffer.numberOfChannels * 4 : 0;
      if (size && used + size <= MOST) {
        used += size;
        file.buffer = buffer;
      }
      file.waiting = null;
      waiting.forEach(function (fn) {
        fn(file.buffer);
      });
    }
    line = line
      .then(function () {
        return fetch(url);
      })
      .then(function (answer) {
        if (!answer.ok) throw new Error('missing');
        return answer.arrayBuffer();
      })
      .then(function (bytes) {
        return new Promise(function (resolve, reject) {
          new OfflineAudioContext(1, 1, 48000).decodeAudioData(bytes, resolve, reject);
        });
      })
      .then(done, function () {
        done(null);
      });
  }

  function addressOf(element) {
    var src = element.currentSrc || element.getAttribute('src');
    if (!src) return '';
    var url = new URL(src, document.baseURI);
    return url.origin === location.origin ? url.href.split('#')[0] : '';
  }

  function isShort(element) {
    var length = parseFloat(element.getAttribute('data-duration')) || element.duration;
    var plain = element.tagName === 'AUDIO' && !element.loop && length > 0 && length <= SHORT;
    return plain && !!addressOf(element);
  }

  window.addEventListener('load', function () {
    Array.prototype.forEach.call(document.querySelectorAll('audio'), function (element) {
      if (isShort(element)) decoded(addressOf(element), function () {});
    });
  });

  // Elements that were told to load nothing hold up the window's `load` event for three seconds in some
  // browsers, and the renderer's runtime waits for it before it plays.
  var preload = Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, 'preload');
  Object.defineProperty(HTMLMediaElement.prototype, 'preload', {
    configurable: true,
    enumerable: true,
    get: preload.get,
    set: function (value) {
      preload.set.call(this, value === 'none' && isShort(this) ? 'metadata' : value);
    },
  });

  // --- Elements ---------------------------------------------------------------------------------------

  /** Lets `element` sound through `out`, a node of `context`, without playing itself. */
  function takeOver(element, context, out) {
    function native(name) {
      return Object.getOwnPropertyDescriptor(HTMLMediaElement.prototype, name);
    }
    var volume = native('volume');
    var muted = native('muted');
    var buffer = null;
    var voice = null; // {source, gain}
    var playing = false;
    var place = element.currentTime;
    var since = 0; // the context's time at which the place was right

    function rate() {
      return element.playbackRate || 1;
    }
    // It runs on behind the end of the file: who waits for a moment there must not wait for ever.
    function now() {
      return playing ? place + (context.currentTime - since) * rate() : place;
    }
    function tell(name) {
      setTimeout(function () {
        element.dispatchEvent(new Event(name));
      });
    }
    function loudness() {
      return muted.get.call(element) ? 0 : volume.get.call(element);
    }
    function silence() {
      if (!voice) return;
      voice.source.onended = null;
      voice.gain.gain.setTargetAtTime(0, context.currentTime, FADE / 3);
      voice.source.stop(context.currentTime + FADE);
      voice = null;
    }
    function sound() {
      silence();
      if (!playing || !buffer || now() >= buffer.duration || !loudness()) return;
      voice = { source: context.createBufferSource(), gain: context.createGain() };
      voice.source.buffer = buffer;
      voice.source.playbackRate.value = rate();
      voice.gain.gain.value = loudness();
      voice.source.connect(voice.gain);
      voice.gain.connect(out);
      voice.source.onended = function () {
        voice = null;
        tell('ended');
      };
      voice.source.start(0, Math.max(0, now()));
    }

    function level(property) {
      return {
        configurable: true,
        get: property.get,
        set: function (value) {
          property.set.call(element, value);
          if (voice) voice.gain.gain.setTargetAtTime(loudness(), context.currentTime, 0.004);
          else sound();
        },
      };
    }
    function fact(get, set) {
      return { configurable: true, get: get, set: set };
    }
    function action(run) {
      return { configurable: true, value: run };
    }
    var preload = element.preload;
    var own = {
      // Nothing of it is loaded any more, whatever the page asks for.
      preload: fact(
        function () {
          return preload;
        },
        function (value) {
          preload = String(value);
        },
      ),
      volume: level(volume),
      muted: level(muted),
      currentTime: fact(now, function (t) {
        place = Math.max(0, Number(t) || 0);
        since = context.currentTime;
        tell('seeking');
        tell('seeked');
        if (playing) sound();
      }),
      paused: fact(function () {
        return !playing;
      }),
      ended: fact(function () {
        return false;
      }),
      seeking: fact(function () {
        return false;
      }),
      readyState: fact(function () {
        return 4;
      }),
      play: action(function () {
        if (!playing) {
          playing = true;
          since = context.currentTime;
          sound();
          tell('play');
          tell('playing');
        }
        return Promise.resolve();
      }),
      pause: action(function () {
        if (!playing) return;
        place = now();
        playing = false;
        silence();
        tell('pause');
      }),
      load: action(function () {
        tell('canplaythrough');
      }),
    };
    Object.defineProperties(element, own);

    decoded(addressOf(element), function (found) {
      buffer = found;
      if (buffer) return void sound();
      // It plays by itself again, from where it is.
      var at = now();
      var plays = playing;
      Object.keys(own).forEach(function (name) {
        delete element[name];
      });
      create.call(context, element).connect(out);
      element.currentTime = at;
      if (plays) element.play().catch(function () {});
    });
  }

  AudioContext.prototype.createMediaElementSource = function (element) {
    var takes = false;
    try {
      takes = isShort(element) && element.paused;
    } catch (_) {
      // A page may hand over anything; the browser says what is wrong with it.
    }
    if (!takes) return create.apply(this, arguments);
    var out = this.createGain();
    Object.defineProperty(out, 'mediaElement', { value: element });
    takeOver(element, this, out);
    return out;
  };
})();
