// How ffmpeg moves, turns, blurs and brightens the whole frame of a clip during a transition, as the stage's
// CSS does: first the filters, then the move around the middle.
import { num } from '../draw/markup.js';

const STILL = { x: 0, y: 0, scale: 1, rotate: 0, blur: [0, 0], brightness: 1 };
const SIDES = [0, 1];
const CORNERS = SIDES.flatMap((y) => SIDES.map((x) => [x, y]));

/** A function that tells where a pose puts a point of the frame. */
export function movedBy({ x, y, scale, rotate }, { width, height }) {
  const turn = (rotate * Math.PI) / 180;
  const [c, s] = [Math.cos(turn) * scale, Math.sin(turn) * scale];
  const [cx, cy] = [width / 2, height / 2];
  return ([px, py]) => {
    const [dx, dy] = [px - cx, py - cy];
    return [cx + x + c * dx - s * dy, cy + y + s * dx + c * dy];
  };
}

/** The other way round: which point of the frame is seen at a place. */
function seenAt({ x, y, scale, rotate }, film) {
  const back = movedBy({ x: 0, y: 0, scale: 1 / scale, rotate: -rotate }, film);
  return ([px, py]) => back([px - x, py - y]);
}

const isBright = ({ brightness }) => brightness !== 1;

/** Whether the edges of some poses are soft only after they were brightened: by `blurredCover`. */
export const areFadedLater = (poses) => poses.some((pose) => pose && isBright(pose));

/** How much black is needed around a frame, in px: nothing as long as its edges are not seen. */
function marginOf(poses, film) {
  if (areFadedLater(poses)) return 0;
  const { width: W, height: H } = film;
  const soft = (pose) => (pose.streak ? 0 : 3 * Math.max(...pose.blur));
  const isEdgeSeen = (pose) =>
    CORNERS.map(([x, y]) => seenAt(pose, film)([x * W, y * H])).some(
      ([x, y]) => Math.min(x, W - x, y, H - y) < soft(pose) - 0.01,
    );
  return poses.some(isEdgeSeen) ? 2 * Math.ceil(Math.max(...poses.map(soft)) / 2) + 2 : 0;
}

/** An expression that has the value `of(pose)` in the frame of each pose, which are counted from `first` on. */
const inTurn = (poses, counter, first, of) =>
  poses.map((pose, i) => `eq(${counter},${i + first})*${num(of(pose), 4)}`).join('+');

/** The corners of what is seen of a frame with a margin, from pixel to pixel. */
function moving(poses, film, margin) {
  const size = [film.width + 2 * margin, film.height + 2 * margin];
  const half = 0.5 - margin; // pixels are told by their corner, and lie around their middle
  const corners = CORNERS.flatMap((corner, i) =>
    ['x', 'y'].map((name, axis) => {
      const place = corner.map((side, k) => side * size[k] + half);
      const seen = (pose) => seenAt(pose, film)(place)[axis] - half;
      return `${name}${i}='${inTurn(poses, 'on', 1, seen)}'`;
    }),
  );
  return `perspective=${corners.join(':')}:eval=frame`;
}

/** Black stays black: the numbers of a film's colours begin above 0. */
function brightening(poses) {
  const by = (of) => `'${inTurn(poses, 'n', 0, of)}'`;
  const factor = by(({ brightness }) => brightness);
  const lift = by(({ brightness }) => (brightness - 1) * (0.5 - 16 / 255));
  return `eq=eval=frame:contrast=${factor}:saturation=${factor}:brightness=${lift},limiter=max=235:planes=1`;
}

const LEAST = 0.05; // px: no blur at all would be none in the other direction, too

/** The filters of a blur, and the one before them that tells them how strong it is in each frame. */
function blurring(poses, fps, name) {
  const planes = [
    [`gblur@${name}l`, 1, 1],
    [`gblur@${name}c`, 6, 0.5], // colours are half as large
  ];
  const tell = ({ blur }) =>
    planes.flatMap(([filter, , k]) =>
      ['sigma', 'sigmaV'].map(
        (key, i) => `${filter} ${key} ${num(Math.max(LEAST, blur[i] * k), 3)}`,
      ),
    );
  const times = poses.map(
    (pose, i) => `${num(Math.max(0, i - 0.5) / fps, 5)} ${tell(pose).join(',')}`,
  );
  return {
    told: `sendcmd=c='${times.join(';')}'`,
    filters: planes.map(([filter, which]) => `${filter}=sigma=${LEAST}:steps=3:planes=${which}`),
  };
}

/**
 * The filters that show each frame in its pose: {x, y (px), scale, rotate (degrees), blur ([across, down], px),
 * streak (whether the blur ends with the picture), brightness (of one that is not moved)}, or null. `told`, if there is one, comes before them, but must stand
 * behind them in the graph: of filters that could go on, ffmpeg takes the first. `name` is theirs alone.
 */
export function posing(all, film, name) {
  const poses = all.map((pose) => pose ?? STILL);
  const { width, height, fps } = film;
  const margin = marginOf(poses, film);
  const around = `pad=${width + 2 * margin}:${height + 2 * margin}:${margin}:${margin}:black`;
  const blurs = poses.some(({ blur }) => Math.max(...blur) > LEAST);
  const { told, filters: blur = [] } = blurs ? blurring(poses, fps, name) : {};
  const pad = margin ? [around] : [];
  const isMoved = poses.some(({ x, y, scale, rotate }) => x || y || rotate || scale !== 1);
  return {
    told,
    filters: [
      ...(poses.some(({ streak }) => streak) ? [...blur, ...pad] : [...pad, ...blur]),
      ...(poses.some(isBright) ? [brightening(poses)] : []),
      ...(isMoved ? [moving(poses, film, margin)] : []),
      ...(margin ? [`crop=${width}:${height}:${margin}:${margin}`] : []),
    ],
  };
}
