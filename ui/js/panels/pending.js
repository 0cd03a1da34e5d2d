/** What is not built yet, in a sentence: "Effects are not available yet in this version of Ovrel." */
export const notYet = (what) => `${what} not available yet in this version of Ovrel.`;
