// The components that every project can use at once. A project gets its own copy on first use, under
// the key that stands here: {key, group, input (the definition), tip}.

export const BUILTINS = [];
