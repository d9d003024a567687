/** Shown instead of initials for a book without a title. */
const NO_TITLE = 'BK';

export function getBookInitials(title: string): string {
  // Capitalised before the initials are taken: Greek capitals lose their accent in a word, but not always alone.
  const [first = '', second] = title.trim().toLocaleUpperCase('el').split(/\s+/);
  const initials = second
    ? [first, second].map((word) => [...word][0]).join('')
    : [...first].slice(0, 2).join('');
  return initials || NO_TITLE;
}

/** Gradients in amber, emerald, violet, rose, cyan and orange. They are muted, so that real covers stand out. */
const STOPS = {
  dark: [
    ['#6b4a1ecc', '#33220de6', '#1c1917'],
    ['#1f5144cc', '#0d2a24e6', '#1c1917'],
    ['#45386bcc', '#221b3ae6', '#1c1917'],
    ['#6b2f40cc', '#331620e6', '#1c1917'],
    ['#23505fcc', '#0f2a34e6', '#1c1917'],
    ['#6d3b22cc', '#341b0fe6', '#1c1917'],
  ],
  light: [
    ['#fbf5e6', '#f5e9cc', '#f6e3cd'],
    ['#edf7f2', '#d9ede4', '#d5ebe8'],
    ['#f4f1fb', '#e7e1f5', '#eee0f3'],
    ['#fbf0f1', '#f5dfe2', '#f5dfe8'],
    ['#eef7f9', '#d9ebf0', '#dbe6f2'],
    ['#fcf3ea', '#f7e4d0', '#f6ead0'],
  ],
} as const;

/** The backdrop of a book without a cover: one title always gets the same hue. */
export function getBookPlaceholderGradient(seed: string, theme = 'dark'): string {
  let hue = 0;
  for (let at = 0; at < seed.length; at++) hue = (hue + seed.charCodeAt(at) * (at + 1)) % 6;
  const [from, through, to] = STOPS[theme === 'light' ? 'light' : 'dark'][hue] ?? STOPS.dark[0];
  return `linear-gradient(135deg, ${from}, ${through} 55%, ${to})`;
}
