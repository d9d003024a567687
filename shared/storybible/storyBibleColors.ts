/** The colours that characters, places and events are told apart by, in the order in which they are offered. */
export const storyBibleColorOptions = [
  '#a78bfa',
  '#f472b6',
  '#fb923c',
  '#facc15',
  '#4ade80',
  '#22d3ee',
  '#818cf8',
  '#f87171',
  '#a3e635',
  '#2dd4bf',
] as const;

/** For the next of so many records. */
export const storyBibleColorAt = (count: number): string =>
  storyBibleColorOptions[count % storyBibleColorOptions.length] ?? storyBibleColorOptions[0];
