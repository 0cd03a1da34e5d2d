import assert from 'node:assert/strict';
import { test } from 'node:test';
import { burnPhase } from '../../ui/stage/draw/looks-burn.js';
import { dustState, overlayKey } from '../../ui/stage/draw/looks-overlay.js';
import { lookAttr, lookDyn, partsFromAttr, vfxAt } from '../../ui/stage/draw/looks.js';
import { vfxFilterSvg } from '../../ui/stage/draw/looks-svg.js';
import { itemColour } from '../../ui/stage/draw/colour.js';
import { cleanBurn, vfxDefaults } from '../../ui/stage/vfx.js';

test('dots boil in steps, and without boil they stand still', () => {
  const look = vfxDefaults('halftone');
  assert.deepEqual(lookDyn(look, 0.11, 1), lookDyn(look, 0.19, 1));
  assert.notDeepEqual(lookDyn(look, 0.11, 1), lookDyn(look, 0.21, 1));
  const still = { ...look, boil: 0 };
  assert.deepEqual(lookDyn(still, 0, 1), lookDyn(still, 9, 1));
});

test('a keyed amount of dust changes the picture at the start of a step only', () => {
  const dust = { ...vfxDefaults('dust'), fps: 10 };
  const valueOf = (prop, t) => (prop === 'vover.density' ? t : prop === 'vover.opacity' ? t : null);
  const [a, b] = [0.42, 0.48].map((t) => vfxAt(dust, t, valueOf));
  assert.equal(a.density, b.density);
  assert.notEqual(a.opacity, b.opacity);
  assert.equal(overlayKey(a, 0.42, 5), overlayKey(b, 0.48, 5));
  assert.deepEqual(dustState(a, 0.42, 100, 100, 1), dustState(b, 0.48, 100, 100, 1));
});

test('a film burn covers both frames at the cut and never the first and the last one', () => {
  for (const D of [0.4, 1, 1.5, 3])
    for (const fps of [24, 30, 60]) {
      const burn = cleanBurn({ duration: D });
      const cut = D * burn.cut;
      for (const t of [cut, cut - 1 / fps])
        assert.equal(burnPhase(t, D, burn).full, true, `${D} ${t}`);
      assert.equal(burnPhase(0, D, burn).full, false);
      assert.equal(burnPhase(D, D, burn).full, false);
    }
});

test('the text of a look gives its numbers back, and a broken one gives none', () => {
  const look = vfxDefaults('duotone');
  const parts = partsFromAttr(lookAttr(look, [1, 2], {}, 1, 0.5));
  assert.deepEqual([parts.id, parts.mix, parts.weave], ['duotone', 0.5, [1, 2]]);
  assert.equal(partsFromAttr('{'), null);
  assert.equal(partsFromAttr('{"look":{"id":"constructor"}}'), null);
});

test('an id out of a file never leaves its attribute', () => {
  const id = '"><img src=x onerror=alert(1)>';
  const P = { canvas: { width: 100, height: 100 }, media: [], look: {} };
  const item = { id, in: 0, out: 1, blur: 0.5, vlook: { id: 'crt' }, vover: { id: 'dust' } };
  for (const film of [true, false]) {
    const { open, after } = itemColour(P, item, { film, kind: 'm' });
    assert.equal(/<img|onerror=a/.test(open + after), false);
  }
  assert.equal(vfxFilterSvg(id, vfxDefaults('crt'), {}).includes('<img'), false);
});
