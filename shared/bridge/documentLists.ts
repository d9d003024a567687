/**
 * Many responses hold every document of the project with its text. The host only sends those documents that the page
 * doesn't have from the list before; in place of each other one it sends its index in that list. So lists must arrive
 * in the order in which they were packed.
 */
import { isPlainRecord } from './wire';

/** The keys that lead from a response to its list of documents; empty if the response is the list itself. */
export type ListPath = string[];

const isDocumentList = (value: unknown): boolean =>
  Array.isArray(value) && isPlainRecord(value[0]) && 'content' in value[0] && 'projectId' in value[0];

/** Returns where a response holds its documents, or null if it has none. */
export function findDocuments(answer: unknown): ListPath | null {
  if (isDocumentList(answer)) return [];
  if (!isPlainRecord(answer)) return null;
  for (const key of ['documents', 'snapshot']) {
    const path = findDocuments(answer[key]);
    if (path) return [key, ...path];
  }
  return null;
}

function replaceList(
  answer: unknown,
  [key, ...rest]: ListPath,
  replace: (list: unknown[]) => unknown[],
): unknown {
  if (key === undefined) return replace(answer as unknown[]);
  const record = answer as Record<string, unknown>;
  return { ...record, [key]: replaceList(record[key], rest, replace) };
}

/** The host's side: the documents that the page has, if everything packed so far has arrived. */
export class SentDocuments {
  private indexes = new Map<unknown, number>();

  pack(answer: unknown, path: ListPath): unknown {
    return replaceList(answer, path, (documents) => {
      const held = this.indexes;
      this.indexes = new Map(documents.map((document, index) => [document, index]));
      return documents.map((document) => held.get(document) ?? document);
    });
  }
}

/**
 * Most of a library is text. In a long response the texts follow the message, and each document only has the length of
 * its text in bytes. The page then decodes a text only when it is read.
 */
export function setTextsApart(
  packed: unknown,
  path: ListPath,
  byteLength: (text: string) => number,
): { outline: unknown; texts: string[] } {
  const texts: string[] = [];
  const outline = replaceList(packed, path, (documents) =>
    documents.map((document) => {
      if (typeof document === 'number') return document;
      const { content, ...rest } = document as { content: string };
      texts.push(content);
      return { ...rest, content: byteLength(content) };
    }),
  );
  return { outline, texts };
}

/** Takes the next text that followed a response. The function that it returns decodes this text. */
export type TakeText = (byteLength: number) => () => string;

/** The page's side: an unchanged document is the same object in every list. */
export class HeldDocuments {
  private documents: unknown[] = [];

  unpack(answer: unknown, path: ListPath, takeText: TakeText): unknown {
    return replaceList(answer, path, (packed) => {
      const documents = packed.map((item) => {
        if (typeof item === 'number') return this.documents[item];
        const { content } = item as { content: unknown };
        return typeof content === 'number'
          ? Object.defineProperty(item as object, 'content', { get: takeText(content) })
          : item;
      });
      if (documents.includes(undefined)) throw new Error('The page does not hold a document of this list.');
      this.documents = documents;
      return [...documents]; // the caller may sort its copy
    });
  }
}
