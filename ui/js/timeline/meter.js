// How loud the film is at the playhead.
import { soundsOn } from '../../stage/model/layers.js';
import { speedOf } from '../adv.js';
import { el } from '../dom.js';
import { M } from '../stage-api.js';
import { loudest } from './footage.js';

const WINDOW = 0.08;

export function createMeter(tl) {
  const { S, ctx } = tl;
  const root = el('<div class="tl-meter" aria-hidden="true"><i></i></div>');
  const empty = root.firstElementChild;
  let level = 0;
  let known = { rev: -1, project: null, sounds: [] };

  function sounds() {
    if (known.rev === S.rev && known.project === S.project) return known.sounds;
    const rooms = M.linkedSounds(S.project)
      .filter((room) => !room.muted && room.media)
      .map((room) => ({ ...room, speed: (room.out - room.in) / room.duration || 1 }));
    const isOn = soundsOn(S.project);
    const music = (S.project.audio ?? [])
      .filter((item) => item.media && isOn(item))
      .map((item) => ({ ...item, in: item.in ?? 0, speed: speedOf(item) }));
    known = { rev: S.rev, project: S.project, sounds: [...rooms, ...music] };
    return known.sounds;
  }

  return {
    el: root,
    draw() {
      let now = 0;
      for (const { media, start, duration, in: from, speed, volume = 1 } of sounds()) {
        if (S.time < start || S.time >= start + duration) continue;
        const wave = tl.lanes.footage.wave(media);
        if (!wave) continue;
        const at = from + (S.time - start) * speed;
        now = Math.max(now, loudest(wave, at - WINDOW / 2, at + WINDOW / 2) * volume);
      }
      now = Math.min(1, now);
      level = ctx.playing?.() ? Math.max(now, level * 0.8) : now;
      empty.style.height = `${(1 - level ** 0.8) * 100}%`;
    },
  };
}
