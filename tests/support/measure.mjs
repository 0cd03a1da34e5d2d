// What benchmarks measure with. Speeds are told as ratios within one run, so that they mean the same
// on every machine.

export const median = (values) => values.toSorted((a, b) => a - b)[values.length >> 1];

export async function seconds(work) {
  const start = performance.now();
  await work();
  return (performance.now() - start) / 1000;
}

/** The median times of several works, done in turns, so that a busy moment slows them all. */
export async function inTurns(times, ...works) {
  const all = works.map(() => []);
  for (let i = 0; i < times; i++) {
    for (const [k, work] of works.entries()) all[k].push(await seconds(() => work(i)));
  }
  return all.map(median);
}

/** Runs the parts of a benchmark whose names hold the first word of the command line. */
export async function runParts(parts) {
  for (const [name, part] of Object.entries(parts)) {
    if (!name.includes(process.argv[2] ?? '')) continue;
    console.log(name);
    await part();
  }
}

/** Prints a value beside what it may be at most; the program fails when it is more. */
export function tell(what, value, most, unit = 'times') {
  const good = value <= most;
  if (!good) process.exitCode = 1;
  console.log(`${good ? 'ok  ' : 'SLOW'} ${what}: ${value.toFixed(2)} ${unit} (at most ${most})`);
}
