// The timing of the built-in sound effects, by name: [length, loudest moment, first sound, last sound]
// in seconds. A sound without an entry can not be placed on a cut.
export const SOUND_FACTS = {};
