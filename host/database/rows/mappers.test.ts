import { expect, test } from 'vitest';
import {
  mapActivity,
  mapAIProvider,
  mapAuthor,
  mapCharacter,
  mapDocument,
  mapItem,
  mapLink,
  mapLocation,
} from './mappers';
import { normalizePaginationLimit, normalizePaginationOffset } from './pagination';

test('Whatever a column holds reads as a value of its field', () => {
  expect(
    mapDocument({ id: 'd', type: 'Manuscript', status: 'Draft', title: 42, section_kind: '', word_goal: 0 }),
  ).toMatchObject({
    type: 'chapter',
    status: 'draft',
    title: '42',
    sectionKind: null,
    wordCount: 0,
    wordGoal: 0,
    parentId: null,
  });
  expect(mapCharacter({ custom_fields: '["list"]', description: null })).toMatchObject({
    customFields: {},
    description: '',
    role: 'supporting',
  });
  expect(mapLocation({ timeline_event_ids: '["a",3,"b"]' }).timelineEventIds).toEqual(['a', 'b']);
  expect(mapItem({ custom_fields: '{"history":"Lost at sea","notes":null}' })).toMatchObject({
    history: 'Lost at sea',
    notes: '',
    status: '',
  });
  expect(mapActivity({ document_type: '', word_count: null })).toMatchObject({
    documentType: null,
    wordCount: null,
    kind: 'edited',
  });
  expect(
    mapAuthor({ social_links: '{"website":"x","facebook":" ","twitter":" @ink "}' }).socialLinks,
  ).toEqual({
    twitter: '@ink',
  });
  expect(mapAIProvider({ provider_type: 'API', base_url: '', model: null, is_default: '1' })).toMatchObject({
    providerType: 'local',
    baseUrl: 'http://127.0.0.1:11434',
    model: 'llama3',
    isDefault: true,
  });
  expect(mapLink({ source_type: 'reference', target_type: 'item' })).toBeNull();
});

test('A page of a list has a sensible size', () => {
  const limits = [0, 250, 12.9, -5, '20', Number.NaN].map((limit) =>
    normalizePaginationLimit(limit, 60, 200),
  );
  expect(limits).toEqual([1, 200, 12, 1, 60, 60]);
  expect([-3, 7.8, null].map(normalizePaginationOffset)).toEqual([0, 7, 0]);
});
