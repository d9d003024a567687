/** Colours for characters, places and events, in the order of the colour picker. */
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

/** The default colour of a new record if there are `count` already. */
export const storyBibleColorAt = (count: number): string =>
  storyBibleColorOptions[count % storyBibleColorOptions.length] ?? storyBibleColorOptions[0];
