import { logoTile } from '../brand.js';
import { esc } from '../dom.js';
import { getStatus } from '../engine.js';

const LICENCES = [
  ['Icons', 'Lucide (ISC License; some drawings under the MIT License)'],
  [
    'Fonts',
    'Instrument Sans, Playfair Display, Oswald, Archivo Black and League Gothic (SIL Open Font License 1.1). Other fonts keep their own licences.',
  ],
  ['Animation', 'GSAP (its standard licence)'],
  ['Video tools', 'FFmpeg (LGPL and GPL), HyperFrames (Apache License 2.0)'],
];

export async function aboutPage(page, here) {
  const version = (await getStatus())?.version;
  if (!here()) return;
  page.innerHTML = `
    <div class="set-about">
      ${logoTile(46)}
      <div><h3>Ovrel</h3>${version ? `<span class="muted selectable">Version ${esc(version)}</span>` : ''}</div>
    </div>
    <p class="set-lead">Edit talking videos on your computer. Your videos stay on this computer.</p>
    <h4 class="set-label">Licences</h4>
    <ul class="set-licences">
      ${LICENCES.map(([what, licence]) => `<li><b>${esc(what)}</b><br />${esc(licence)}</li>`).join('')}
    </ul>`;
}
