/*
 * Runs one fixed set of documents and links through resolveEffectiveConnectionBookScopes, changing
 * just the source id and its type. The set mixes links that count with near misses, so a dropped
 * check shows up as an extra book in the result.
 */
import { expect, test } from 'vitest';
import type { DocumentType, LinkEntityType } from '../records';
import { resolveEffectiveConnectionBookScopes } from './connectionScopes';

const document = (id: string, type: DocumentType, projectId = 'p') => ({
  id,
  type,
  projectId,
  parentId: null,
});
const link = (
  sourceId: string,
  targetId: string,
  targetType: LinkEntityType = 'document',
  projectId = 'p',
) => ({
  projectId,
  sourceType: 'document' as const,
  sourceId,
  targetType,
  targetId,
});

test.each([
  ['a note reaches its own place and the books it is linked to', 'note', undefined, [null, 'x', 'y']],
  ['a chapter reaches its own book', 'chapter', undefined, [null]],
  ['a character reaches its own book, whatever its id', 'note', 'character' as const, [null]],
])('%s', (_, sourceId, sourceType, scopes) => {
  // For the note, y counts although it is the link's source. The book "foreign" fails on its own
  // project, and the links to z fail on project, target type and source.
  expect(
    resolveEffectiveConnectionBookScopes({
      projectId: 'p',
      sourceId,
      sourceType,
      ownedBookId: null,
      documents: [
        document('note', 'note'),
        document('x', 'manuscript'),
        document('y', 'manuscript'),
        document('z', 'manuscript'),
        document('foreign', 'manuscript', 'q'),
        document('chapter', 'chapter'),
      ],
      links: [
        link('y', 'note'),
        link('note', 'x'),
        link('note', 'chapter'),
        link('note', 'foreign'),
        link('note', 'z', 'document', 'q'),
        link('note', 'z', 'character'),
        link('chapter', 'z'),
      ],
    }),
  ).toEqual(scopes);
});
