export const soundOfClip = (p, clip) =>
  (clip?.link && (p.audio ?? []).find((sound) => sound.link === clip.link)) || null;
export const clipOfSound = (p, sound) =>
  (sound?.link && (p.clips ?? []).find((clip) => clip.link === sound.link)) || null;
