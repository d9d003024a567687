const LONGEST_NAME = 120;
/** File systems count 255 bytes for a name with its end; a Greek letter takes two, a Chinese one three. */
const MOST_BYTES = 240;

// biome-ignore lint/suspicious/noControlCharactersInRegex: no system takes them in a file name
const FORBIDDEN = /[<>:"/\\|?*\u0000-\u001f]/g;
/** Windows keeps these names for itself: files and folders that bear them can be neither opened nor deleted. */
export const DEVICE_NAME = /^(con|prn|aux|nul|com[1-9]|lpt[1-9])$/i;

const withoutDotsAtEnd = (text: string): string => text.replace(/(?<![. ])[. ]+$/, '');

const utf8Length = (character: string): number => {
  const code = character.codePointAt(0) ?? 0;
  if (code < 0x80) return 1;
  if (code < 0x800) return 2;
  return code < 0x10000 ? 3 : 4;
};

function shorten(text: string): string {
  let bytes = 0;
  const characters = [...text].slice(0, LONGEST_NAME);
  const end = characters.findIndex((character) => {
    bytes += utf8Length(character);
    return bytes > MOST_BYTES;
  });
  return characters.slice(0, end < 0 ? undefined : end).join('');
}

/** A book's title as the name of a file that every system takes, without its end. */
export function sanitizeExportFileName(title: string): string {
  const oneLine = title.normalize('NFKC').replace(FORBIDDEN, ' ').replace(/\s+/g, ' ');
  const name = withoutDotsAtEnd(shorten(withoutDotsAtEnd(oneLine).trim())) || 'export';
  return DEVICE_NAME.test(name) ? `_${name}` : name;
}
