import { expect } from 'vitest';
import type { RichFieldEdit } from '../../shared/records';
import { blankCharacter } from '../../shared/storybible/recordFields';
import { tamper } from '../database/testWorkspace';
import type { LorewickDatabase } from '../workspace/lorewickDatabase';
import { expectRefused, test } from './testStory';

const REFUSED = /Book not found|LOCATION_SCOPE_INVALID/;

interface Input {
  id?: string;
  projectId: string;
  manuscriptId: string | null;
  richField?: RichFieldEdit;
}

const KINDS: [kind: string, save: (ws: LorewickDatabase, input: Input) => Promise<string>][] = [
  [
    'character',
    async (ws, input) =>
      (await ws.saveCharacter({ ...blankCharacter, ...input, name: 'Ann', color: '' })).character.id,
  ],
  ['location', async (ws, input) => (await ws.saveLocation({ ...input, name: 'Town' })).location.id],
  [
    'event',
    async (ws, input) =>
      (await ws.saveTimelineEvent({ ...input, title: '', description: '', eventDate: '' })).event.id,
  ],
  [
    'organization',
    async (ws, input) => (await ws.saveOrganization({ ...input, name: 'Crew' })).organization.id,
  ],
  ['secret', async (ws, input) => (await ws.saveSecret({ ...input, title: '', description: '' })).secret.id],
];

test.for(KINDS)(
  'A %s of a deleted book can be edited and given to another; none is made there',
  async ([, save], { story }) => {
    const id = await save(story, { projectId: 'p', manuscriptId: 'a' });
    await tamper(story, "DELETE FROM documents WHERE id = 'a'");
    const stored = { id, projectId: 'p' };
    expect(await save(story, { ...stored, manuscriptId: 'a' })).toBe(id);
    await expectRefused(story, () => save(story, { ...stored, manuscriptId: 'c' }), REFUSED);
    await expectRefused(story, () => save(story, { projectId: 'p', manuscriptId: 'a' }), REFUSED);
    expect(await save(story, { ...stored, manuscriptId: 'b' })).toBe(id);
  },
);
