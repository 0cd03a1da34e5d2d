// Whether a new version is offered, and what its box shows. Data in, data out.

const VERSION = /^v?(\d+)\.(\d+)\.(\d+)(?:-([A-Za-z\d.-]+))?(?:\+[A-Za-z\d.-]+)?$/;
const WRONG = 'Something went wrong. Please try again.';
const isNumber = (text) => /^\d+$/.test(text);

/** {nums, pre} of a version's text, or null. */
export function parseVersion(text) {
  const found = VERSION.exec(String(text ?? '').trim());
  return found && { nums: found.slice(1, 4).map(Number), pre: found[4]?.split('.') ?? [] };
}

function compareParts(a, b) {
  if (isNumber(a) && isNumber(b)) return Math.sign(a - b);
  if (isNumber(a) !== isNumber(b)) return isNumber(a) ? -1 : 1;
  return a === b ? 0 : a < b ? -1 : 1;
}

/** -1, 0 or 1, or null when one of them is no version. */
export function compareVersions(a, b) {
  const [x, y] = [parseVersion(a), parseVersion(b)];
  if (!x || !y) return null;
  const core = x.nums.map((n, i) => Math.sign(n - y.nums[i])).find(Boolean);
  if (core) return core;
  if (!x.pre.length || !y.pre.length) return Math.sign(y.pre.length - x.pre.length);
  const shared = Math.min(x.pre.length, y.pre.length);
  for (let i = 0; i < shared; i++) {
    const order = compareParts(x.pre[i], y.pre[i]);
    if (order) return order;
  }
  return Math.sign(x.pre.length - y.pre.length);
}

/** Should the box show by itself? `latest` is a version or the status' `latest`. */
export function shouldOfferUpdate({
  current,
  latest,
  skipped = '',
  remindAfter = '',
  autoCheck = true,
  now = Date.now(),
}) {
  const version = latest?.version ?? latest;
  if (autoCheck === false || compareVersions(version, current) !== 1) return false;
  if (skipped && compareVersions(version, skipped) === 0) return false;
  return !(remindAfter && new Date(now) < new Date(remindAfter));
}

/** Should the settings' button carry a dot? */
export function updateAvailable(status) {
  if (!status || status.configured === false) return false;
  const waits = ['available', 'downloading', 'ready', 'installing'].includes(status.state);
  const version = status.latest?.version;
  return (
    waits &&
    compareVersions(version, status.version) === 1 &&
    compareVersions(version, status.skipped) !== 0
  );
}

/** A whole percentage of a fraction, or of what is a percentage already. */
export function percent(p) {
  const n = Number(p);
  if (!Number.isFinite(n) || n < 0) return 0;
  return Math.min(100, Math.round(n <= 1 ? n * 100 : n));
}

/** {mode, pc, message}: what the box of a new version shows. `local`: {busy, failure}. */
export function boxView(status, { busy = '', failure = '' } = {}) {
  const view = (mode, pc = 0, message = '') => ({ mode, pc, message });
  const pc = percent(status?.progress);
  if (busy === 'install' || status?.state === 'installing') return view('installing', pc);
  if (failure) return view('error', 0, failure);
  if (status?.state === 'error') return view('error', 0, status.error || WRONG);
  if (status?.state === 'downloading') return view('downloading', pc);
  return view(busy ? 'starting' : 'offer');
}
