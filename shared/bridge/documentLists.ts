/**
 * Many answers hold every document of the project with its text. Of such a list only those records travel that the
 * page doesn't hold from the list before: each other one is a number, its place there. Both ends rely on it that
 * lists arrive in the order in which they were packed.
 *
 * The texts of a library are nearly all of its bytes. They travel behind the message as they are: within it, each would
 * be written and read letter by letter, and be copied once more.
 */
import { isPlainRecord } from './wire';

/** The keys that lead to the list; none when the answer is the list itself. */
export type ListPlace = string[];

const isDocumentList = (value: unknown): boolean =>
  Array.isArray(value) && isPlainRecord(value[0]) && 'content' in value[0] && 'projectId' in value[0];

/** Null when the answer holds no documents. */
export function findDocuments(answer: unknown): ListPlace | null {
  if (isDocumentList(answer)) return [];
  if (!isPlainRecord(answer)) return null;
  for (const key of ['documents', 'snapshot']) {
    const place = findDocuments(answer[key]);
    if (place) return [key, ...place];
  }
  return null;
}

function replaceList(
  answer: unknown,
  [key, ...rest]: ListPlace,
  replace: (list: unknown[]) => unknown[],
): unknown {
  if (key === undefined) return replace(answer as unknown[]);
  const record = answer as Record<string, unknown>;
  return { ...record, [key]: replaceList(record[key], rest, replace) };
}

interface PackedDocument extends Record<string, unknown> {
  /** The length of its text. */
  content: number;
}

/** The host's end: what the page holds, if everything packed so far has arrived. */
export class SentDocuments {
  private places = new Map<unknown, number>();

  /** `texts` belong behind the packed answer, in their order. */
  pack(answer: unknown, place: ListPlace): { packed: unknown; texts: string[] } {
    const texts: string[] = [];
    const packed = replaceList(answer, place, (documents) => {
      const held = this.places;
      this.places = new Map(documents.map((document, index) => [document, index]));
      return documents.map((document) => {
        const known = held.get(document);
        if (known !== undefined) return known;
        const { content, ...rest } = document as { content: string };
        texts.push(content);
        return { ...rest, content: content.length } satisfies PackedDocument;
      });
    });
    return { packed, texts };
  }
}

/** The page's end: unchanged records are the same objects in every list. */
export class HeldDocuments {
  private documents: unknown[] = [];

  /** `takeText` answers the next letters of what follows the answer. */
  unpack(answer: unknown, place: ListPlace, takeText: (length: number) => string): unknown {
    return replaceList(answer, place, (packed) => {
      const documents = packed.map((item) => {
        if (typeof item === 'number') return this.documents[item];
        const document = item as PackedDocument;
        return { ...document, content: takeText(document.content) };
      });
      if (documents.includes(undefined)) throw new Error('The page does not hold a document of this list.');
      this.documents = documents;
      return [...documents]; // its receiver may sort it
    });
  }
}

/** Reads a long text that arrived in pieces. Made one, they would take up their memory once more. */
export class PiecedText {
  private piece = 0;
  private at = 0;

  constructor(private readonly pieces: string[]) {}

  take(length: number): string {
    const piece = this.pieces[this.piece];
    if (piece === undefined) throw new Error('The text ends too early.');
    const text = piece.slice(this.at, this.at + length);
    this.at += text.length;
    return text.length === length ? text : text + this.nextPiece().take(length - text.length);
  }

  /** Up to the end of the line, which is left out, or of the text. */
  takeLine(): string {
    const piece = this.pieces[this.piece];
    if (piece === undefined) return '';
    const end = piece.indexOf('\n', this.at);
    if (end < 0) return piece.slice(this.at) + this.nextPiece().takeLine();
    const line = piece.slice(this.at, end);
    this.at = end + 1;
    return line;
  }

  private nextPiece(): this {
    this.piece += 1;
    this.at = 0;
    return this;
  }
}
