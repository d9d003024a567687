const LONGEST_NAME = 120;
/** File names may have 255 bytes, extension included. In UTF-8 a Greek letter takes two, a Chinese one three. */
const MOST_BYTES = 240;

// biome-ignore lint/suspicious/noControlCharactersInRegex: Windows doesn't allow them in a file name
const FORBIDDEN = /[<>:"/\\|?*\u0000-\u001f]/g;
/** Names that Windows reserves for devices. A file or folder with such a name can't be opened or deleted there. */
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

/** Converts a book's title to a file name that is valid on all systems, without an extension. */
export function sanitizeExportFileName(title: string): string {
  const oneLine = title.normalize('NFKC').replace(FORBIDDEN, ' ').replace(/\s+/g, ' ');
  const name = withoutDotsAtEnd(shorten(withoutDotsAtEnd(oneLine).trim())) || 'export';
  return DEVICE_NAME.test(name) ? `_${name}` : name;
}
