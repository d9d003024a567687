import { expect, test } from 'vitest';
import type { LinkRecord } from '../../../shared/records';
import { createTranslator } from '../../i18n';
import { relationLabel } from './linkTexts';

const t = createTranslator('en');

test.each([
  ['document', 'appears_in', 'character', 'Features', 'Appears in'],
  ['character', 'appears_in', 'timeline_event', 'Appears in', 'Features'],
  ['character', 'part_of', 'organization', 'Part of', 'Includes'],
] as const)('a link from a %s, %s, to a %s reads true from both ends', (from, relation, to, there, back) => {
  const link = { relation, sourceType: from, sourceId: 'a', targetType: to, targetId: 'b' } as LinkRecord;
  expect(t(relationLabel(link, { type: to, id: 'b' }))).toBe(there);
  expect(t(relationLabel(link, { type: from, id: 'a' }))).toBe(back);
});
