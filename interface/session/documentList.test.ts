import { describe, expect, test } from 'vitest';
import type { DocumentRecord, TagRecord } from '../../shared/records';
import { newDocument } from '../standIn/sample';
import {
  applyDocumentsUpdate,
  getDocumentsStructureFingerprint,
  keepUnchangedRecords,
  patchDocumentInList,
  patchDocumentsInList,
  refreshCanonicalDocumentTags,
} from './documentList';

const chapter = (id: string, change: Partial<DocumentRecord> = {}) =>
  newDocument({ id, projectId: 'p', type: 'chapter', title: id, ...change });
const sea = [{ id: 'sea', name: 'Sea' } as TagRecord];
const held = [chapter('a', { canonicalTags: sea }), chapter('b'), chapter('c')];
const copies = (change: (document: DocumentRecord) => Partial<DocumentRecord> = () => ({})) =>
  held.map((document) => ({ ...document, ...change(document) }));

/** Which records of the resulting list are the same objects as before. */
const kept = (list: DocumentRecord[]) =>
  list.map((document) => (held.includes(document) ? '=' : document.id));

describe('a list that the host sends', () => {
  test.each<[string, DocumentRecord[], string]>([
    ['that is empty changes nothing', [], '= = ='],
    ['with one known record replaces that one', [chapter('b', { title: 'B' })], '= b ='],
    [
      'with the same documents keeps what is equal',
      copies(({ id }) => (id === 'c' ? { title: 'C' } : {})),
      '= = c',
    ],
    ['in another order is taken as it is', copies().reverse(), 'c b a'],
    ['with a document less is taken as it is', copies().slice(1), 'b c'],
  ])('%s', (_, sent, expected) => {
    expect(kept(applyDocumentsUpdate(held, sent)).join(' ')).toBe(expected);
  });

  test('keeps what was saved while it was on its way', () => {
    const [first, ...others] = held as [DocumentRecord, DocumentRecord, DocumentRecord];
    const saved = { ...first, content: '<p>later</p>', updatedAt: new Date().toISOString() };
    const sent = [chapter('new'), ...copies()];
    expect(applyDocumentsUpdate([saved, ...others], sent)[1]).toBe(saved);
    expect(applyDocumentsUpdate([saved, ...others], copies())[0]).toBe(saved);
  });

  test('without any change is the list that was held', () => {
    expect(applyDocumentsUpdate(held, copies())).toBe(held);
    expect(keepUnchangedRecords(held, copies())).toBe(held);
    expect(patchDocumentsInList(held, [chapter('x'), { ...chapter('a'), projectId: 'other' }])).toBe(held);
  });

  test('read anew at a return to the window also brings what only the structure shows', () => {
    const moved = copies(({ id }) => (id === 'b' ? { parentId: 'part' } : {}));
    expect(kept(keepUnchangedRecords(held, moved)).join(' ')).toBe('= b =');
  });
});

test('a saved record comes without its tags and keeps those it had', () => {
  const [saved] = patchDocumentInList(held, chapter('a', { title: 'A' }));
  expect(saved).toMatchObject({ title: 'A', canonicalTags: sea });
});

test('changed tags reach the documents without touching anything else', () => {
  const fresh = [chapter('a', { title: 'from the disk' }), chapter('b', { canonicalTags: sea })];
  const refreshed = refreshCanonicalDocumentTags(held, fresh);
  expect(refreshed.map(({ title, canonicalTags }) => [title, canonicalTags?.length ?? 0])).toEqual([
    ['a', 0],
    ['b', 1],
    ['c', 0],
  ]);
  expect(refreshed[2]).toBe(held[2]);
});

test('the fingerprint follows the structure, not the text', () => {
  expect(getDocumentsStructureFingerprint([])).toBe('0');
  const one = chapter('a', { manuscriptStatus: '' as never });
  expect(getDocumentsStructureFingerprint([one])).toBe('1|a:chapter:draft::0:::');
  expect(getDocumentsStructureFingerprint([{ ...one, title: 'x', content: 'y', wordCount: 9 }])).toBe(
    getDocumentsStructureFingerprint([one]),
  );
});
