// Every sentence about components that a person reads, apart from those of "My components".
import { keysText } from '../keys.js';

export const KEYS = { copy: keysText('copy'), paste: keysText('paste') };

const one = (n, alone, several) => (n === 1 ? alone : `${n} ${several}`);

export const WORDS = {
  // --- the card -----------------------------------------------------------------------------------
  component: 'Component',
  mixed: 'Different in each',
  mixedTip: 'These components have different values here. A change goes to all of them.',
  idleTip: 'This changes nothing while the other settings are as they are now.',
  keptLines: (n) => `Kept to ${n} lines.`,
  noSettings: 'This component has no settings to change.',
  nothingShared:
    'The picked components have no settings in common. Pick fewer of them to change their texts and colours.',
  leftOut: (n) =>
    n === 1
      ? 'One of the picked components could not be read, so it is left out.'
      : `${n} of the picked components could not be read, so they are left out.`,
  missing: 'The component of this item is missing.',
  problem: (why) =>
    why ? `This component has a problem: ${why}` : 'This component has a problem.',
  greyBox: 'The player shows a grey box for it. You can still move it, trim it or delete it.',
  timing: 'Timing',
  sliderTip: (usual) => `Drag to change. Double-click to put it back to ${usual}.`,
  reset: 'Reset component',
  resetTip:
    "Put the component's own settings back. Its texts, colours and timing go back to how it was made.",
  eye: (off, several) =>
    `${off ? 'Show' : 'Hide'} ${several ? 'these components' : 'this component'}`,
  eyeTip(off, several) {
    if (off) return `${this.eye(off, several)} again.`;
    const kept = `Their settings are kept, and you can show them again.`;
    return several
      ? `${this.eye(off, several)}. ${kept}`
      : `${this.eye(off, several)}. Its settings are kept, and you can show it again.`;
  },

  // --- pictures -----------------------------------------------------------------------------------
  noPicture: 'No picture',
  choose: 'Choose…',
  chooseTip: 'Choose a picture from this computer for this part of the component.',
  chooseFor: (label) => `Choose a picture for ${label}`,
  wrongPicture:
    'This kind of picture can not be used in a component. Choose a PNG, JPG or WEBP picture.',
  pictureChanged: (label) => `${label}: the picture was changed.`,
  gone: 'The component could not be found any more.',
  notCopied: 'The picture could not be copied into the component.',
  svgStyle: 'Save the SVG with presentation attributes, or use a PNG.',

  // --- the clipboard ------------------------------------------------------------------------------
  copy: 'Copy',
  paste: 'Paste',
  duplicate: 'Duplicate',
  separate: 'Make this one separate',
  copyFirst: 'Copy a component first.',
  pickOne: 'Pick one component.',
  hasProblem: 'This component has a problem.',
  pickToCopy: 'Pick a component first, then copy it.',
  pickOneFirst: 'Pick one component first.',
  nothingToPaste: 'Copy a component first, then paste it.',
  copied: (n) => one(n, 'Component copied.', 'components copied.'),
  pasted: (n) => one(n, 'Component pasted.', 'components pasted.'),
  itemsPasted: (n) => `${n} items pasted.`,
  duplicated: (n) => one(n, 'Component duplicated.', 'components duplicated.'),
  separated: (name) =>
    `This component now has its own copy of "${name}". Changes to it no longer touch the other ones.`,
  importMissing: 'The component could not be copied into this project. Copy it again, then paste.',
  notCopiedYet:
    'This component was copied from another project and has not been copied over yet. Paste it again.',
  noLonger: 'The component that was copied is no longer in this project.',

  // --- typing on the picture ----------------------------------------------------------------------
  typeTip: 'Type the new text. Press Enter to keep it, or Esc to leave it as it was.',
  typeLinesTip:
    'Type the new text. Press Enter to keep it, Shift and Enter for a new line, or Esc to leave it as it was.',
};
