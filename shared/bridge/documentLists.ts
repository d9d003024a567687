/**
 * Many answers hold every document of the project with its text. Of such a list only those records travel that the
 * page doesn't hold from the list before: each other one is a number, its place there. Both ends rely on it that
 * lists arrive in the order in which they were packed.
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

/** The host's end: what the page holds, if everything packed so far has arrived. */
export class SentDocuments {
  private places = new Map<unknown, number>();

  pack(answer: unknown, place: ListPlace): unknown {
    return replaceList(answer, place, (documents) => {
      const held = this.places;
      this.places = new Map(documents.map((document, index) => [document, index]));
      return documents.map((document) => held.get(document) ?? document);
    });
  }
}

/**
 * Texts are nearly all of a library. In a long answer they follow the message as they are, each document with the
 * number of its bytes: the page then makes a text of them only when somebody reads it.
 */
export function setTextsApart(
  packed: unknown,
  place: ListPlace,
  byteLength: (text: string) => number,
): { outline: unknown; texts: string[] } {
  const texts: string[] = [];
  const outline = replaceList(packed, place, (documents) =>
    documents.map((document) => {
      if (typeof document === 'number') return document;
      const { content, ...rest } = document as { content: string };
      texts.push(content);
      return { ...rest, content: byteLength(content) };
    }),
  );
  return { outline, texts };
}

/** Takes the next bytes that followed an answer; their text is made when it is first asked for. */
export type TakeText = (byteLength: number) => () => string;

/** The page's end: unchanged records are the same objects in every list. */
export class HeldDocuments {
  private documents: unknown[] = [];

  unpack(answer: unknown, place: ListPlace, takeText: TakeText): unknown {
    return replaceList(answer, place, (packed) => {
      const documents = packed.map((item) => {
        if (typeof item === 'number') return this.documents[item];
        const { content } = item as { content: unknown };
        return typeof content === 'number'
          ? Object.defineProperty(item as object, 'content', { get: takeText(content) })
          : item;
      });
      if (documents.includes(undefined)) throw new Error('The page does not hold a document of this list.');
      this.documents = documents;
      return [...documents]; // its receiver may sort it
    });
  }
}
