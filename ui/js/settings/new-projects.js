// "General" and "Captions": what new projects start with.
import { api } from '../api.js';
import { CAPTION_LANGUAGES, FPS, SHAPES, getDefaults, setDefault } from '../defaults.js';
import { WORKSPACES, workspaceOf } from '../editor/workspaces.js';
import { getStatus } from '../engine.js';
import { prettyPath } from '../format.js';
import { getSetting, loadSettings, setSetting } from '../settings.js';
import { M } from '../stage-api.js';
import { toast } from '../ui.js';
import { button, headHtml, row, select, slider } from './rows.js';

export async function generalPage(page, here) {
  await loadSettings();
  if (!here()) return;
  const d = getDefaults();
  page.innerHTML = headHtml('General', 'What a new project starts with.');
  row(
    page,
    { label: 'Shape', hint: 'The picture shape of new projects.' },
    select(
      SHAPES.map(({ id, label }) => [id, label]),
      d.shape,
      (id) => setDefault('shape', id),
    ),
  );
  row(
    page,
    { label: 'Frame rate', hint: 'Frames per second of new projects.' },
    select(
      FPS.map((fps) => [fps, `${fps} fps`]),
      d.fps,
      (fps) => setDefault('fps', fps),
    ),
  );
  row(
    page,
    { label: 'Open projects in', hint: 'The layout you see when you open a project.' },
    select(
      [
        ['', 'What fits the film'],
        ...WORKSPACES.map(({ id: workspace, label }) => [workspace, label]),
      ],
      workspaceOf(getSetting('workspace'))?.id ?? '',
      (id) => setSetting('workspace', id),
    ),
  );
  const folder = (await getStatus())?.projectsDir;
  if (!here()) return;
  const reveal = () =>
    api('app.reveal', { path: folder }).catch((error) => toast(error.message, { kind: 'err' }));
  row(
    page,
    {
      label: 'Where projects are kept',
      hint: folder ? prettyPath(folder) : 'The projects folder could not be read.',
    },
    folder && button('Show in folder', reveal),
  );
}

/** The guide of the player follows the choice for new projects. */
function setSafeArea(on) {
  setDefault('safeArea', on ? 'reels' : null);
  const guide = getSetting('safeGuide');
  if (!guide || typeof guide !== 'object') return;
  const kept = guide.mode && guide.mode !== 'none' ? guide.mode : 'tiktok';
  setSetting('safeGuide', { ...guide, mode: on ? kept : 'none' });
}

export async function captionsPage(page, here) {
  await loadSettings();
  if (!here()) return;
  const d = getDefaults();
  page.innerHTML = headHtml(
    'Captions',
    'What new projects use. Each project can still change them.',
  );
  row(
    page,
    { label: 'Language', hint: 'The language of your voice.' },
    select(CAPTION_LANGUAGES, d.lang, (id) => setDefault('lang', id)),
  );
  row(
    page,
    { label: 'Style', hint: 'The look of the captions.' },
    select(
      M.CAPTION_STYLES.map(({ id, label }) => [id, label]),
      d.style,
      (id) => setDefault('style', id),
    ),
  );
  row(
    page,
    {
      label: 'Text comes in early',
      hint: 'How many frames before a word is spoken it shows up.',
    },
    slider({ min: 0, max: 15, step: 1, value: d.lead }, (n) => setDefault('lead', n)),
  );
  row(
    page,
    { label: 'Text size', hint: 'How big the caption words are.' },
    slider({ min: 50, max: 200, step: 5, value: d.size, unit: '%' }, (n) => setDefault('size', n)),
  );
  row(
    page,
    {
      label: 'Safe area guide',
      hint: 'Shows where phone buttons cover the picture. It is never part of the video.',
    },
    select(
      [
        [true, 'On'],
        [false, 'Off'],
      ],
      d.safeArea === 'reels',
      setSafeArea,
    ),
  );
}
