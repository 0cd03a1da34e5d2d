// What the hands on a composition say.

export const WORDS = {
  cannotMove: 'This one cannot be moved here.',
  inline: 'This text runs along with the text around it, so it cannot be moved on its own.',
  contents: 'This one has no box of its own, so it cannot be moved.',
  parts:
    'This text is made of several parts, so it cannot be retyped here. You can still change how it looks.',
  noText: 'The words of this one cannot be changed here.',
  otherFile: (page) => `These words stand in ${page}. Ask your AI assistant to change them.`,
  gone: 'This is not in the video any more.',
  different: 'Different in each',
  several: (n) => `${n} selected`,
  stuckBack: (name) =>
    `Moved, but the video’s own animation put “${name}” back. Undo (Ctrl+Z) to go back.`,
  textHint: 'Double-click a word to type in it.',
};
