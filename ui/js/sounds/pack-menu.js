// The menu in which a person looks after their sound packs.
import { openMenu } from '../ui.js';
import { many } from './rows.js';
import { PW, sizeText } from './sound-packs-model.js';
import { packsState, removePack, revealPack, showLicence } from './sound-packs.js';

const packRows = (pack) => [
  {
    label: PW.licence,
    disabled: !pack.license,
    run: () => showLicence(pack),
    hint: pack.license ? '' : PW.noLicence,
  },
  { label: PW.reveal, run: () => revealPack(pack) },
  { label: PW.remove, danger: true, run: () => removePack(pack) },
];

/** Of the pack with the id `chosen`, or of all. */
export function openPackMenu(button, chosen) {
  const packs = packsState()?.packs ?? [];
  const one = packs.find(({ id }) => id === chosen);
  const title = (pack) => `${pack.name} (${many(pack.count, 'sound')}, ${sizeText(pack.bytes)})`;
  const all = () => [
    ...packs.flatMap((pack) => [
      { label: title(pack), disabled: true },
      ...packRows(pack),
      { sep: true },
    ]),
    { label: 'Show all packs in their folder', run: () => revealPack(null) },
  ];
  openMenu(button, one ? packRows(one) : all());
}
