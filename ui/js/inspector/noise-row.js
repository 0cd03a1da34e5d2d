// "Reduce background noise" of the picked items, with what it takes to clean their sound.
import { ic } from '../../icons/icons.js';
import { el } from '../dom.js';
import {
  NOISE_LEVELS,
  cancelNoise,
  clearNoiseError,
  noiseBusyFor,
  noiseError,
  noiseLevelOf,
  noiseRun,
  noiseTargets,
  setNoise,
} from '../ops.js';

/** Nothing where no picked item has sound that can be cleaned. */
export function noiseRow(env, body) {
  const { S, refs, rows, fields } = env;
  const targets = () => noiseTargets(S, refs);
  env.watch(() => targets().length > 0);
  if (!targets().length) return;
  const select = rows.select(body, {
    label: 'Reduce background noise',
    title: 'Makes hum and hiss quieter.',
    usual: 'off',
    options: NOISE_LEVELS,
    current: () => (noiseBusyFor(targets()) ? noiseRun.level : noiseLevelOf(targets()) || null),
    write: (level) => setNoise(S, refs, level),
  });
  const field = body.lastElementChild.querySelector('select');
  const busy = el(`
    <div class="col-busy" role="status" hidden>
      <div>${ic('loader-2', 15, 'spin')}<span>Cleaning the sound…</span><b></b>
        <button class="btn sm ghost" type="button">Cancel</button></div>
      <div class="progress"><i></i></div>
    </div>`);
  const problem = el('<p class="col-error" role="alert" hidden></p>');
  busy.querySelector('button').addEventListener('click', () => cancelNoise(S));
  body.append(busy, problem);

  const paint = () => {
    const mine = noiseBusyFor(targets());
    select();
    field.disabled = !!noiseRun;
    busy.hidden = !mine;
    if (mine) {
      const percent = `${Math.round(100 * noiseRun.pct)}%`;
      busy.querySelector('b').textContent = noiseRun.pct ? percent : '';
      busy.querySelector('.progress').classList.toggle('indeterminate', !noiseRun.pct);
      busy.querySelector('i').style.width = noiseRun.pct ? percent : '';
    }
    const own = noiseError && targets().some(({ id }) => noiseError.ids.has(id));
    problem.hidden = !own;
    problem.textContent = own ? noiseError.msg : '';
  };
  fields.push(paint);
  env.ends.push(S.on('noise', paint), () => {
    if (noiseError) clearNoiseError(S);
  });
}
