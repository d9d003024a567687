/**
 * The one reader and writer of a workspace's journey in local storage. The profile and the writing history share one
 * entry, which grows to hundreds of kilobytes: whatever belongs together is stored in one go, or not at all.
 */
type JourneyEntry = Readonly<Record<string, unknown>>;

export const STORAGE_PREFIX = 'lorewick.author-journey';
export const storageKey = (databasePath: string | null): string =>
  `${STORAGE_PREFIX}:${databasePath || 'default'}`;

interface Batch {
  databasePath: string;
  entry: JourneyEntry;
  followers: (() => void)[];
}

let last: { key: string; text: string; entry: JourneyEntry } | null = null;
let batch: Batch | null = null;

/** What is stored, or an empty entry. The same object as long as nothing was stored. */
export function readEntry(databasePath: string | null): JourneyEntry {
  if (batch && batch.databasePath === databasePath) return batch.entry;
  const key = storageKey(databasePath);
  try {
    const text = localStorage.getItem(key) ?? '';
    if (last?.key !== key || last.text !== text) last = { key, text, entry: parse(text) };
    return last.entry;
  } catch {
    return {};
  }
}

function parse(text: string): JourneyEntry {
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'object' && value !== null && !Array.isArray(value) ? { ...value } : {};
  } catch {
    return {};
  }
}

/**
 * JSON that has no letter beyond Latin-1: a single one, in the title of a finished book, makes the browser hold and
 * send the whole text in twice the size, which takes ten times as long.
 */
function toNarrowJson(entry: JourneyEntry): string {
  const toNarrow = (letter: string) =>
    letter > '\u00ff' ? `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}` : letter;
  const members = Object.entries(entry)
    .filter(([, value]) => value !== undefined)
    .map((member) => {
      const json = member.map((part) => JSON.stringify(part)).join(':');
      return /[\u0100-\uffff]/.test(json) ? json.split('').map(toNarrow).join('') : json;
    });
  return `{${members.join()}}`;
}

/** Throws when the storage refuses; then the stored entry is the one before, and nothing else of the batch happens. */
export function changeEntry(databasePath: string, change: (entry: JourneyEntry) => JourneyEntry): void {
  inOneWrite(databasePath, (current) => {
    current.entry = change(current.entry);
  });
}

/** Work whose changes to one workspace's entry are stored together at its end. */
export const storeTogether = <Result>(databasePath: string, work: () => Result): Result =>
  inOneWrite(databasePath, work);

/** Runs when the changes made so far are stored, and never when they could not be. */
export function afterStored(follower: () => void): void {
  if (batch) batch.followers.push(follower);
  else follower();
}

function inOneWrite<Result>(databasePath: string, work: (batch: Batch) => Result): Result {
  if (batch?.databasePath === databasePath) return work(batch);
  const outer = batch;
  const entry = readEntry(databasePath);
  const own: Batch = { databasePath, entry, followers: [] };
  batch = own;
  let result: Result;
  try {
    result = work(own);
  } finally {
    batch = outer;
  }
  if (own.entry !== entry) {
    const key = storageKey(databasePath);
    const text = toNarrowJson(own.entry);
    localStorage.setItem(key, text);
    last = { key, text, entry: own.entry };
  }
  for (const follower of own.followers) follower();
  return result;
}
