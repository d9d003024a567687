/*
 * Draws the front cover of a sample book as an SVG and has `sharp` store it as a WebP picture.
 * `drawCover` takes five colours from a palette and gives three of them, with a `Chance` made from
 * the title, to one of the motifs. The motif returns SVG elements as a string, which are laid over
 * the coloured ground and under the lettering. The motifs keep to the area below y 400, which
 * leaves the top to the title. `offerFonts` has to run before the first cover is drawn, or the
 * lettering may fall back to other fonts.
 */
import { Chance } from './random';

const WIDTH = 800;
const HEIGHT = 1200;

/** The colours of the covers: the background from top to bottom, the lettering, light shapes and dark shapes. */
const PALETTES = {
  dusk: ['#3c4f6e', '#b3938a', '#fbf1df', '#f7e9cb', '#2c3c5a'],
  slate: ['#8fa3b4', '#5d7085', '#f4f7f9', '#f1cf8b', '#2a3847'],
  pine: ['#2c4338', '#233830', '#eef0dd', '#d9dcc2', '#182a23'],
  wine: ['#5c2734', '#3a1721', '#f4dcc4', '#eec994', '#260e16'],
  paper: ['#ebe0cf', '#dfd2bd', '#3a2e25', '#9a3530', '#b9a68c'],
  moss: ['#7d8660', '#565f41', '#f6f3e2', '#ece2b2', '#343b27'],
  frost: ['#c9d6de', '#93a9b8', '#24323f', '#fbfbf6', '#4a6074'],
  sand: ['#e0cba6', '#c8a97c', '#41301f', '#fdf6e4', '#7a5a3a'],
  ink: ['#23273d', '#14172a', '#ece9df', '#f0deaa', '#0b0d1b'],
  amber: ['#c98d46', '#94592c', '#fff3dd', '#fbe1ae', '#4f2c16'],
  heather: ['#8d7c9b', '#594c6c', '#f6eff6', '#ecd7dc', '#362c46'],
} as const;

/**
 * Taken from the keys, so a new palette can be named by a book as soon as it is added, and a
 * misspelt name is a type error.
 */
export type PaletteName = keyof typeof PALETTES;

/**
 * What a motif may use. The two background colours are left out, because `drawCover` paints the
 * ground itself before the motif.
 */
interface Drawing {
  chance: Chance;
  text: string;
  bright: string;
  dark: string;
}

/**
 * Calls `draw` with 0 to `count - 1` and joins the results without a separator, so it serves both
 * for whole elements and for the commands inside one path.
 */
const times = (count: number, draw: (at: number) => string): string =>
  Array.from({ length: count }, (_, at) => draw(at)).join('');

/** Draws hills or water from `top` to the lower edge. */
function band({ chance }: Drawing, top: number, swing: number, colour: string, opacity: number): string {
  // Four bends of 200 units each end at x 200, 400, 600 and 800, which is exactly the width of the
  // cover. `S` mirrors the previous control point, so the bends join without a corner. A wider
  // cover would need more bends.
  const bends = times(4, (at) => {
    const x = 100 + at * 200;
    return `S${x} ${top + chance.between(-swing, swing)} ${x + 100} ${top + chance.between(-swing, swing)}`;
  });
  // After the last bend the path drops to the lower edge and runs back to x 0, so everything below
  // the wavy line is filled. Several bands with a low opacity therefore grow darker where they
  // overlap.
  return `<path d="M0 ${top}${bends}V${HEIGHT}H0Z" fill="${colour}" opacity="${opacity}"/>`;
}

/**
 * `x` and `y` are the lower left corner, and the house grows upwards: 90 for the wall and 50 more
 * for the roof. With y 1010 the ridge is at 870. Only a lit house gets a window.
 */
const house = ({ bright, dark }: Drawing, x: number, y: number, width: number, lit: boolean): string =>
  `<path d="M${x} ${y}v-90l${width / 2} -50l${width / 2} 50v90z" fill="${dark}"/>${
    lit ? `<rect x="${x + width * 0.4}" y="${y - 60}" width="24" height="34" fill="${bright}"/>` : ''
  }`;

/**
 * Each motif returns a piece of SVG for a canvas of 800 by 1200. Later elements are painted over
 * earlier ones, so their order matters: the ground often hides the lower ends of what stands on
 * it.
 */
const MOTIFS = {
  // The six bands of water start 78 apart and go from 0.18 to 0.68 in opacity. The five bars of
  // reflected light shrink from 110 to 54 in width as they come nearer.
  sun: (on: Drawing) =>
    `<circle cx="400" cy="650" r="112" fill="${on.bright}"/>${times(6, (at) => band(on, 720 + at * 78, 14, on.dark, 0.18 + at * 0.1))}${times(5, (at) => `<rect x="${330 + on.chance.between(0, 50)}" y="${745 + at * 42}" width="${110 - at * 14}" height="5" rx="2" fill="${on.bright}" opacity="${0.8 - at * 0.13}"/>`)}`,
  // A streak moves left by a quarter of its length: one of 40 goes 10 to the left and 40 down. The
  // lowest can end at 1030, below the ground's edge at 1005, so the ground has to be drawn after
  // the rain.
  rain: (on: Drawing) =>
    `${times(130, () => {
      const [x, y, long] = [
        on.chance.between(0, 800),
        on.chance.between(430, 960),
        on.chance.between(24, 70),
      ];
      return `<path d="M${x} ${y}l${-long / 4} ${long}" stroke="${on.text}" stroke-width="2" opacity="${on.chance.between(2, 7) / 10}"/>`;
    })}<rect y="1005" width="800" height="195" fill="${on.dark}"/>${house(on, 130, 1010, 160, true)}${house(on, 370, 1010, 110, false)}<path d="M385 930v-110l40 -60l40 60v110z" fill="${on.dark}"/>${house(on, 590, 1010, 130, true)}`,
  // Every third reed, beginning with the first, is thicker and less transparent, which gives some
  // depth. The reeds start at y 1070 and the ground, drawn later, covers their feet from 1060 on.
  reeds: (on: Drawing) =>
    `<circle cx="580" cy="520" r="74" fill="${on.bright}"/>${times(34, (at) => {
      const [x, top, lean] = [20 + at * 24, on.chance.between(620, 960), on.chance.between(-34, 34)];
      return `<path d="M${x} 1070Q${x} ${top + 160} ${x + lean} ${top}" stroke="${on.bright}" stroke-width="${at % 3 ? 4 : 8}" stroke-linecap="round" fill="none" opacity="${at % 3 ? 0.45 : 0.8}"/>`;
    })}<rect y="1060" width="800" height="140" fill="${on.dark}"/>`,
  // Sixty strokes, each the same line at the top turned by another 6 degrees around the centre at
  // 400, 750. Every fifth one is an hour and is longer, thicker and opaque.
  clock: (on: Drawing) =>
    `<g stroke="${on.bright}" stroke-linecap="round">${times(60, (at) => {
      const isHour = at % 5 === 0;
      return `<path d="M400 ${460}v${isHour ? 30 : 12}" stroke-width="${isHour ? 5 : 2}" opacity="${isHour ? 1 : 0.6}" transform="rotate(${at * 6} 400 750)"/>`;
    })}<path d="M400 750L265 612" stroke-width="10"/><path d="M400 750L515 532" stroke-width="5"/></g><circle cx="400" cy="750" r="13" fill="${on.bright}"/>`,
  letter: (on: Drawing) =>
    `<path d="M0 470L400 790L800 470M0 1200L350 750M800 1200L450 750" stroke="${on.dark}" stroke-width="3" fill="none"/><circle cx="400" cy="800" r="62" fill="${on.bright}"/><circle cx="400" cy="800" r="46" stroke="#ffffff" opacity=".4" stroke-width="2" fill="none"/>`,
  // The eleventh line has a fixed length of 210, much shorter than the others, like the end of a
  // paragraph. The pen is drawn last, over the lines.
  lines: (on: Drawing) =>
    `${times(11, (at) => `<path d="M120 ${500 + at * 48}h${at === 10 ? 210 : on.chance.between(430, 560)}" stroke="${on.text}" stroke-width="4" opacity=".45"/>`)}<path d="M344 985l150 -215l28 20l-150 214l-40 18z" fill="${on.bright}"/>`,
  hills: (on: Drawing) =>
    `<circle cx="${on.chance.between(180, 620)}" cy="560" r="58" fill="${on.bright}"/>${times(5, (at) => band(on, 690 + at * 96, 56, on.dark, 0.2 + at * 0.13))}`,
  contours: (on: Drawing) =>
    `<g fill="none" stroke="${on.dark}" stroke-width="3">${times(13, (at) => {
      const r = 40 + at * 42;
      return `<ellipse cx="${470 - at * 6}" cy="${800 + at * 5}" rx="${r * 1.15}" ry="${r * 0.72}" transform="rotate(${-24 + at * 3} 460 800)" opacity="${0.75 - at * 0.045}"/>`;
    })}</g><circle cx="470" cy="800" r="11" fill="${on.bright}"/>`,
  // The crescent comes from a slightly smaller dark disc that is laid over the bright one, moved
  // up and to the right.
  moon: (on: Drawing) =>
    `<circle cx="400" cy="720" r="170" fill="${on.bright}"/><circle cx="462" cy="684" r="150" fill="${on.dark}" opacity=".92"/>${times(26, () => `<circle cx="${on.chance.between(60, 740)}" cy="${on.chance.between(430, 1040)}" r="${on.chance.between(2, 5)}" fill="${on.bright}" opacity=".7"/>`)}`,
  // The seven main stars are kept in an array because they are used twice, for the line that joins
  // them and for the dots on it. `stars.join(' ')` relies on each inner pair turning into "x,y",
  // the form that `points` accepts.
  stars: (on: Drawing) => {
    const stars = Array.from({ length: 7 }, (_, at) => [130 + at * 90, on.chance.between(520, 850)]);
    return `${times(70, () => `<circle cx="${on.chance.between(30, 770)}" cy="${on.chance.between(430, 960)}" r="${on.chance.between(1, 3)}" fill="${on.bright}" opacity=".6"/>`)}<polyline points="${stars.join(' ')}" fill="none" stroke="${on.bright}" stroke-width="2" opacity=".55"/>${stars.map(([x, y]) => `<circle cx="${x}" cy="${y}" r="9" fill="${on.bright}"/>`).join('')}${band(on, 990, 36, on.dark, 0.9)}`;
  },
  rings: (on: Drawing) =>
    `<g fill="none" stroke="${on.bright}">${times(9, (at) => `<circle cx="400" cy="${760 - at * 9}" r="${44 + at * 30}" stroke-width="${at % 3 ? 3 : 10}" opacity="${0.9 - at * 0.08}"/>`)}</g>`,
  window: (on: Drawing) =>
    `<path d="M250 1010V640a150 150 0 0 1 300 0v370z" fill="${on.bright}"/><path d="M400 490v520M250 690h300M250 850h300" stroke="${on.dark}" stroke-width="12"/><path d="M210 1010h380v26h-380z" fill="${on.dark}"/>`,
  // Each patch of leaves lies in a random direction (6.28 is about a full turn) and 60 to 230 from
  // the centre. The factor 0.8 flattens the crown. The trunk comes later, so it stays visible in
  // front of the leaves.
  tree: (on: Drawing) =>
    `${times(40, () => {
      const [turn, far] = [on.chance.next() * 6.28, 60 + on.chance.next() * 170];
      return `<circle cx="${400 + Math.cos(turn) * far}" cy="${690 + Math.sin(turn) * far * 0.8}" r="${on.chance.between(18, 46)}" fill="${on.bright}" opacity=".38"/>`;
    })}<path d="M388 1060q8 -170 -4 -330M400 900q50 -60 84 -130M394 850q-50 -40 -84 -110" stroke="${on.dark}" stroke-width="16" stroke-linecap="round" fill="none"/>${band(on, 1050, 10, on.dark, 0.9)}`,
  road: (on: Drawing) =>
    `<circle cx="400" cy="600" r="70" fill="${on.bright}"/>${band(on, 690, 12, on.dark, 0.75)}<path d="M392 690q-60 130 20 230t-160 280h330q60 -190 -50 -290t-128 -220z" fill="${on.bright}" opacity=".75"/>`,
  // The flock rises from left to right, and the birds grow with it: the span goes from 22 for the
  // first to 58 for the last.
  birds: (on: Drawing) =>
    `${times(13, (at) => {
      const [x, y, span] = [70 + at * 52, 860 - at * 26 + on.chance.between(-60, 60), 22 + at * 3];
      return `<path d="M${x - span} ${y - span * 0.5}Q${x - span * 0.4} ${y - span * 0.7} ${x} ${y}Q${x + span * 0.4} ${y - span * 0.7} ${x + span} ${y - span * 0.5}" stroke="${on.dark}" stroke-width="6" stroke-linecap="round" fill="none"/>`;
    })}${band(on, 1010, 26, on.dark, 0.55)}`,
} as const;

export type Motif = keyof typeof MOTIFS;

/**
 * The ampersand has to be replaced first, or the one in a new "&lt;" would be escaped again.
 * Quotes are left alone, so use this for text between tags and not for attributes.
 */
const escaped = (text: string): string => text.replaceAll('&', '&amp;').replaceAll('<', '&lt;');

/** Draws the title in lines of up to 15 letters, or one longer word. Every second line is in italics. */
function lettering(title: string, colour: string): string {
  const lines: string[] = [];
  // "Low Water at Orrinmere" gives two lines: "Low Water at" has 12 letters, and with the next
  // word it would have 22. A word longer than 15 letters is never split, it only gets a line of
  // its own.
  for (const word of title.split(' ')) {
    const last = lines.at(-1);
    if (last !== undefined && `${last} ${word}`.length <= 15) lines[lines.length - 1] = `${last} ${word}`;
    else lines.push(word);
  }
  // The longest line decides the size: 15 letters give 78, while 12 would give 98 and are held at
  // 92. More than three lines are held at 70, so that the block doesn't grow too far down into the
  // picture.
  const size = Math.min(
    92,
    Math.floor(1180 / Math.max(...lines.map((line) => line.length))),
    lines.length > 3 ? 70 : 92,
  );
  return lines
    .map(
      (line, at) =>
        `<text x="400" y="${150 + size * 0.35 + at * size * 1.16}" font-family="Literata" font-size="${size}" ${
          at % 2 ? 'font-style="italic"' : ''
        } fill="${colour}" text-anchor="middle">${escaped(line)}</text>`,
    )
    .join('');
}

/** Draws a front cover with a simple picture, the title and the author's name. */
export async function drawCover(
  path: string,
  { title, author, cover: [motif, palette] }: { title: string; author: string; cover: [Motif, PaletteName] },
): Promise<void> {
  // The order is that of the entries in `PALETTES`. Only the position tells what a colour is for,
  // so a palette with its colours swapped would still compile.
  const [top, bottom, text, bright, dark] = PALETTES[palette];
  const picture = MOTIFS[motif]({ chance: new Chance(title), text, bright, dark });
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${WIDTH}" height="${HEIGHT}">
    <linearGradient id="ground" x2="0" y2="1"><stop stop-color="${top}"/><stop offset="1" stop-color="${bottom}"/></linearGradient>
    <rect width="${WIDTH}" height="${HEIGHT}" fill="url(#ground)"/>
    ${picture}
    ${lettering(title, text)}
    <text x="400" y="1130" font-family="Inter Medium" font-size="24" letter-spacing="7" fill="${text}" opacity=".85" text-anchor="middle">${escaped(author.toUpperCase())}</text>
  </svg>`;
  // Loaded only now, because `sharp` reads the list of fonts when it is loaded.
  const { default: sharp } = await import('sharp');
  // `sharp` reads the SVG from memory and `toFile` writes the result. The folder of `path` has to
  // exist already.
  await sharp(Buffer.from(svg)).webp({ quality: 90 }).toFile(path);
}
