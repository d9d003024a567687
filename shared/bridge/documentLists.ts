/**
 * Many responses contain all documents of the project with their texts. To save time, the host replaces each document
 * that the page already has by its index in the previous list. So lists must arrive in the order of packing.
 */
import { isPlainRecord } from './wire';

/** The keys that lead from a response to its list of documents; empty if the response is the list itself. */
export type ListPath = string[];

const isDocumentList = (value: unknown): boolean =>
  Array.isArray(value) && isPlainRecord(value[0]) && 'content' in value[0] && 'projectId' in value[0];

/** Returns where a response holds its documents, or null if it has none. */
export function findDocuments(response: unknown): ListPath | null {
  if (isDocumentList(response)) return [];
  if (!isPlainRecord(response)) return null;
  for (const key of ['documents', 'snapshot']) {
    const path = findDocuments(response[key]);
    if (path) return [key, ...path];
  }
  return null;
}

function replaceList(
  response: unknown,
  [key, ...rest]: ListPath,
  replace: (list: unknown[]) => unknown[],
): unknown {
  if (key === undefined) return replace(response as unknown[]);
  const record = response as Record<string, unknown>;
  return { ...record, [key]: replaceList(record[key], rest, replace) };
}

/** The host's side: packs lists, and remembers the documents of the last one, which the page then has. */
export class SentDocuments {
  private indexes = new Map<unknown, number>();

  pack(response: unknown, path: ListPath): unknown {
    return replaceList(response, path, (documents) => {
      const previous = this.indexes;
      this.indexes = new Map(documents.map((document, index) => [document, index]));
      return documents.map((document) => previous.get(document) ?? document);
    });
  }
}

/**
 * Most of a library is text. In a long response the texts follow the message, and each document only has the length of
 * its text in bytes. The page then decodes a text only when it is read.
 */
export function separateTexts(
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

/** The page's side: unpacks lists. A document that hasn't changed is the same object as in the previous list. */
export class ReceivedDocuments {
  private documents: unknown[] = [];

  unpack(response: unknown, path: ListPath, takeText: TakeText): unknown {
    return replaceList(response, path, (packed) => {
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
