import type { DocumentRecord } from '../../../shared/records';

const collator = new Intl.Collator();

export const compareTexts = collator.compare;

export const byName = (one: { name: string }, next: { name: string }): number =>
  compareTexts(one.name, next.name);
export const byTitle = (one: { title: string }, next: { title: string }): number =>
  compareTexts(one.title, next.title);

const HOLDS_TEXT: readonly string[] = ['chapter', 'part', 'article'];

/** The documents that are offered as a character's first or last appearance, sorted by title. */
export const manuscriptDocuments = (documents: readonly DocumentRecord[]): DocumentRecord[] =>
  documents.filter(({ type }) => HOLDS_TEXT.includes(type)).sort(byTitle);
