/** By category: names with commas between them, each followed by its other names, if any, with bars between. */
export type ByCategory = Record<string, string>;
