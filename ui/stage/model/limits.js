// The numbers that every user of the project model shares.

export const PROJECT_VERSION = 1;

export const SPEED_MIN = 0.1;
export const SPEED_MAX = 8;
export const VOLUME_MAX = 9;
/**
 * Two spans overlap only when they share more than this many seconds: two that meet on a frame may share a whole
 * millisecond, and what computers make of that.
 */
export const EDGE_TOL = 0.001 + 1e-6;
/** No split and no trim this close to an item's edge, in timeline seconds. */
export const SPLIT_MIN = 0.05;

/** A soft edge fades over `blurEdge` x this x the shorter side of the item's drawn box. */
export const BLUR_EDGE_MAX = 0.3;
/** A picture this close to the frame's shape is drawn at the frame's size. */
export const FIT_SNAP = 0.01;

export const TRACK_HEIGHT_MIN = 22;
export const TRACK_HEIGHT_MAX = 200;

/** Sequences inside sequences, in levels. */
export const NEST_DEPTH_MAX = 4;
export const SEQUENCE_SIZE_MIN = 16;
export const SEQUENCE_SIZE_MAX = 8192;

export const REFERENCE_MAX = 8;
export const REFERENCE_NOTE_MAX = 500;
export const FOLDER_NAME_MAX = 120;

/** The shortest changed caption, in seconds. */
export const CAPTION_MIN = 0.2;
/** How far a caption and its edges can be shifted, in seconds. */
export const CAPTION_SHIFT_MAX = 60;
/** A silence this long starts a new caption. */
export const CAPTION_PAUSE = 0.45;
/** How long a caption stays after its last word when nothing follows soon. */
export const CAPTION_TAIL = 0.3;
/** The smallest line of a stack, as a share of its role's size. */
export const CAPTION_FLOOR = 0.85;
export const TICK_VOLUME = 0.35;
