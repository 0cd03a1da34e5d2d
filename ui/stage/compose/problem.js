/** What keeps a page from being written, as a sentence for the person. */
export class Problem extends Error {}
