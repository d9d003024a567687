import { fail, LONGEST_PATH, pathKey, portableFileName, portableName, safePath } from './format';

interface Room {
  /** The extension, by default ".md". */
  suffix?: string;
  /** How many characters of the path to keep free for what follows the name. */
  reserve?: number;
  /** Divides the maximum length of the name: 2 leaves half of the path's free length for nested documents. */
  divisor?: number;
}

const SHORTEST_NAME = 8;

/** Compares in capitals, because some small letters share one: on Windows and macOS, "ΦΩΣ.md" and "Φως.md" are one file. */
const nameKey = (path: string): string => pathKey(path).toUpperCase();

/** Assigns the file names of one export. No two of them differ only in letter case, which some systems ignore. */
export class Names {
  readonly #taken = new Set<string>();
  /** The last number given to each title, as in "Related (7)". Trying all from 1 is slow if thousands are the same. */
  readonly #tried = new Map<string, number>();

  allocate(folder: string, title: string, { suffix = '.md', reserve = 0, divisor = 1 }: Room = {}): string {
    const room = Math.floor((LONGEST_PATH - folder.length - 1 - suffix.length - reserve) / divisor);
    if (room < SHORTEST_NAME) fail('The manuscript hierarchy is too deep for readable portable paths.');
    const series = JSON.stringify([folder, title, suffix]);
    for (let n = (this.#tried.get(series) ?? 0) + 1; ; n++) {
      const ending = (n === 1 ? '' : ` (${n})`) + suffix;
      const name = portableFileName(title, room - (ending.length - suffix.length), ending);
      const path = `${folder}/${name}${ending}`;
      if (this.#taken.has(nameKey(path))) continue;
      safePath(path);
      this.#taken.add(nameKey(path));
      this.#tried.set(series, n);
      return path;
    }
  }

  /** Makes a name available again whose file was not written. */
  release(path: string): void {
    this.#taken.delete(nameKey(path));
    this.#tried.clear();
  }
}

const LONGEST_EXTENSION = 12;

/** Splits a file name into title and extension. Of the extension, only letters, digits and dots are kept. */
export function splitFileName(name: string): { title: string; suffix: string } {
  const dot = name.lastIndexOf('.');
  const extension = dot > 0 ? name.slice(dot) : '';
  const suffix = extension
    .replace(/[^.a-z\d]/gi, '')
    .slice(0, LONGEST_EXTENSION)
    .replace(/\.+$/, '');
  return { title: dot > 0 ? name.slice(0, dot) : name, suffix };
}

/** The name of an exported folder, short enough for the number that `publish` adds if the name is taken. */
export const folderName = (workspace: string, date: string): string =>
  `${portableFileName(portableName(workspace), 200, ` - ${date} - 999`)} - ${date}`;
