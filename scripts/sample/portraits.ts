/**
 * Builds an SVG picture as text, a head in profile with hair or a hat on a gradient wall, and has
 * sharp render it to a WebP file. The shapes are fixed paths in a 400 by 500 coordinate space,
 * chosen by look and coloured by ground. The look and ground types come from the keys of the two
 * tables, so a new entry in a table can be asked for at once.
 */
const WIDTH = 400;
const HEIGHT = 500;

/** The outline of a head in profile, with shoulders. */
const HEAD =
  'M158 450C166 396 160 362 148 342C122 304 108 262 112 214C117 142 168 98 228 98C280 98 304 132 306 176C307 190 302 198 306 208L329 250C333 258 326 262 314 263C308 264 309 269 312 274C317 279 316 284 308 287C314 291 314 298 308 302C304 306 308 312 308 322C307 346 284 356 258 352C246 366 244 396 250 450Z';
/**
 * Painted after the hair, so the lower end of the long hair disappears behind the shoulders. The
 * shape closes at y 500, the bottom edge of the view.
 */
const SHOULDERS = 'M40 500C52 436 110 418 158 398C186 424 222 426 248 398C300 418 352 436 364 500Z';

/** Hair, hats and a scarf, to distinguish people. */
const LOOKS = {
  short:
    '<path d="M104 226C98 130 156 78 232 80C286 82 318 116 312 168C290 150 262 152 250 176C244 206 232 214 222 208C214 232 206 262 178 282C160 300 146 306 136 300C116 280 106 252 104 226Z"/>',
  bun: '<path d="M106 222C100 136 158 84 228 86C284 88 312 120 308 160C276 150 250 164 240 196C226 236 188 268 150 276C128 270 108 250 106 222Z"/><circle cx="92" cy="184" r="42"/>',
  long: '<path d="M110 460C84 380 92 300 100 222C102 132 160 80 232 84C286 86 316 120 310 166C276 156 250 176 244 214C236 280 214 330 216 400C200 446 150 466 110 460Z"/>',
  hat: '<path d="M92 156C160 132 262 132 334 156C340 164 336 172 326 172C256 160 170 160 100 174C90 172 86 164 92 156Z"/><path d="M134 146L126 40C176 28 250 28 298 40L290 146C240 136 184 136 134 146Z"/><path d="M112 250C108 214 112 186 118 172L170 168C176 214 160 262 140 300C122 286 114 268 112 250Z"/>',
  cap: '<path d="M84 172C70 104 150 62 236 70C300 76 334 108 336 142C336 152 326 154 312 150C246 138 170 150 116 188C100 196 88 190 84 172Z"/><path d="M112 240C110 214 116 192 124 180L172 168C180 214 164 258 142 292C124 280 114 262 112 240Z"/>',
  scarf:
    '<path d="M102 230C92 132 154 78 232 82C290 86 318 124 308 178C292 160 272 166 268 200C262 270 262 320 268 372C240 424 180 424 146 398C112 360 104 290 102 230Z"/>',
};
export type Look = keyof typeof LOOKS;

/**
 * Each row is read by position: the light of the gradient, its outer colour, the fill of head and
 * shoulders, the fill of the hair.
 */
const GROUNDS = {
  ochre: ['#b79d66', '#8f7440', '#251b0d', '#3a2c17'],
  clay: ['#b08a78', '#84594a', '#27120f', '#3b2019'],
  sea: ['#7fa39d', '#4d7a75', '#0e2422', '#1b3733'],
  plum: ['#a87f90', '#7c5365', '#281520', '#3c2432'],
  leaf: ['#96a272', '#63734a', '#181d0f', '#2a311c'],
  dusk: ['#9a90b5', '#6d6590', '#1b1830', '#2c2845'],
};
export type Ground = keyof typeof GROUNDS;

/** Draws a portrait: a silhouette on a coloured background. */
export async function drawPortrait(
  path: string,
  look: Look,
  ground: Ground,
  looksLeft = false,
): Promise<void> {
  const [light, wall, shadow, hair] = GROUNDS[ground];
  // The scaling applies first and turns x into -x, then the shift brings the figure back into
  // view: the nose at x 329 lands at 400 - 329 = 71. The wall stays outside the group, so its
  // light does not move.
  const turn = looksLeft ? `transform="translate(${WIDTH} 0) scale(-1 1)"` : '';
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${2 * WIDTH}" height="${2 * HEIGHT}" viewBox="0 0 ${WIDTH} ${HEIGHT}">
    <radialGradient id="wall" cx=".62" cy=".4" r=".8"><stop stop-color="${light}"/><stop offset="1" stop-color="${wall}"/></radialGradient>
    <rect width="${WIDTH}" height="${HEIGHT}" fill="url(#wall)"/>
    <g ${turn}><path d="${HEAD}" fill="${shadow}"/><g fill="${hair}">${LOOKS[look]}</g><path d="${SHOULDERS}" fill="${shadow}"/></g>
  </svg>`;
  const { default: sharp } = await import('sharp');
  // The text goes in as a Buffer because sharp takes a plain string for a file path. Waiting for
  // toFile means that the file is complete when the promise resolves.
  await sharp(Buffer.from(svg)).webp({ quality: 90 }).toFile(path);
}
