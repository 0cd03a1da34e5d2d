// "Reduce background noise" of the picked items, with what it takes to clean their sound.
import { ic } from '../../icons/icons.js';
import { el } from '../dom.js';
import { NOISE_LEVELS, noiseLevelOf, noiseTargets } from '../ops.js';
import { perChange } from '../panel-kit.js';

/** Nothing where no picked item has sound that can be cleaned. */
export function noiseRow(env, body) {
  const { S, ctx, refs, rows, fields } = env;
  const { waiting } = ctx.noise;
  const targets = perChange(S, () => noiseTargets(S, refs));
  const ids = () => targets().map(({ id }) => id);
  env.watch(() => targets().length > 0);
  if (!targets().length) return;
  const select = rows.select(body, {
    label: 'Reduce background noise',
    title: 'Makes hum and hiss quieter.',
    usual: 'off',
    options: NOISE_LEVELS,
    current: () => waiting.runOf(ids())?.value ?? (noiseLevelOf(targets()) || null),
    write: (level) => ctx.noise.set(refs, level),
  });
  const field = body.lastElementChild.querySelector('select');
  const busy = el(`
    <div class="col-busy" role="status" hidden>
      <div>${ic('loader-2', 15, 'spin')}<span>Cleaning the sound…</span><b></b>
        <button class="btn sm ghost" type="button">Cancel</button></div>
      <div class="progress"><i></i></div>
    </div>`);
  const problem = el('<p class="col-error" role="alert" hidden></p>');
  busy.querySelector('button').addEventListener('click', waiting.cancel);
  body.append(busy, problem);

  const paint = () => {
    const run = waiting.runOf(ids());
    select();
    field.disabled = !!waiting.run;
    busy.hidden = !run;
    if (run) {
      const percent = `${Math.round(100 * run.pct)}%`;
      busy.querySelector('b').textContent = run.pct ? percent : '';
      busy.querySelector('.progress').classList.toggle('indeterminate', !run.pct);
      busy.querySelector('i').style.width = run.pct ? percent : '';
    }
    problem.textContent = waiting.errorOf(ids());
    problem.hidden = !problem.textContent;
  };
  fields.push(paint);
  env.ends.push(S.on('noise', paint), () => waiting.clearError());
}
