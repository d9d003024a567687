// @vitest-environment jsdom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { normalizeTagName } from '../../../shared/library/tagNames';
import type {
  TagApiResult,
  TagAssignmentEdit,
  TagAssignmentState,
  TagListEntry,
  TagOwner,
} from '../../../shared/records';
import { OpenWorkspaceContext } from '../../session/openWorkspace';
import { isFieldWriting, mayLeave } from '../../session/unsavedWork';
import { answerQuestion, button, click, drawPage, enter, field, press, redraw } from '../../standIn/testPage';
import { TagAssignmentField } from './TagAssignmentField';
import type { TagAssignmentFieldProperties } from './tagProperties';

const tag = (name: string): TagListEntry => ({
  id: name.toLowerCase(),
  ...normalizeTagName(name),
  colorKey: 'blue',
  createdAt: '',
  updatedAt: '',
  usageCount: 0,
  typeCounts: {},
});
const owner: TagOwner = { projectId: 'p', entityType: 'document', entityId: 'boots' };

/** The tags that the host has stored. As in the host, `save` fails if `expectedIds` differ from them. */
let stored: TagAssignmentState;
const save = vi.fn(async ({ expectedIds, tagIds }: TagAssignmentEdit): Promise<TagApiResult<void>> => {
  if (expectedIds.join() !== stored.assignedIds.join()) return { ok: false, error: 'failed' };
  stored = { ...stored, assignedIds: [...tagIds].sort() };
  return { ok: true, value: undefined };
});
const create = vi.fn(async ({ name }: { name: string }): Promise<TagApiResult<TagListEntry>> => {
  const made = tag(name);
  stored = { ...stored, tags: [...stored.tags, made] };
  return { ok: true, value: made };
});

beforeEach(() => {
  vi.clearAllMocks();
  stored = {
    workspacePath: '/w',
    tags: [tag('Ferry'), tag('Sea'), tag('Weather')],
    legacyIssues: [],
    assignedIds: ['sea'],
  };
  const assignment = { state: async () => ({ ok: true, value: stored }), save };
  Object.assign(window, { lorewick: { tags: { assignment, create } } });
  Element.prototype.scrollIntoView = () => {};
});

const view = (properties: Partial<TagAssignmentFieldProperties> = {}) => (
  <OpenWorkspaceContext value={{ workspacePath: '/w', databasePath: null }}>
    <TagAssignmentField owner={owner} {...properties} />
  </OpenWorkspaceContext>
);
const chips = () =>
  [...document.querySelectorAll('.tags-chip')].map((chip) => chip.textContent).join(' ') || 'none';
const takeOff = (name: string) => click(button(`Remove this tag assignment: ${name}`));
async function pick(text: string): Promise<void> {
  await click(button('Add tag'));
  await enter(field('Search tags...'), text);
  await press('Enter');
}
const has = (text: string) => document.body.textContent?.includes(text) ?? false;
const refusesClose = () => {
  const closing = new Event('beforeunload', { cancelable: true });
  window.dispatchEvent(closing);
  return closing.defaultPrevented;
};

test('several changes are saved as one, and a change taken back is none', async () => {
  await drawPage(view());
  expect(chips()).toBe('Sea');
  await pick('wea');
  await takeOff('Sea');
  await pick('fer');
  await click(button('Save'));
  expect(stored.assignedIds).toEqual(['ferry', 'weather']);
  expect(chips()).toBe('Ferry Weather');
  expect(has('Save')).toBe(false);

  await pick('sea');
  await takeOff('Sea');
  expect(has('Save')).toBe(false);
  expect(refusesClose()).toBe(false);
});

test('a tag that does not exist is made and put on; one in other case is the same tag', async () => {
  await drawPage(view());
  await pick('Low water');
  expect(create).toHaveBeenCalledWith({ workspacePath: '/w', name: 'Low water', colorKey: 'neutral' });
  expect(chips()).toBe('Sea Low water');
  await pick('SEA');
  expect(create).toHaveBeenCalledTimes(1);
  expect(has('Create “SEA”')).toBe(false);
});

test('an unsaved choice is neither left nor closed away unasked', async () => {
  await drawPage(view());
  await pick('wea');
  expect(refusesClose()).toBe(true);
  const goOn = vi.fn();
  for (const isGivenUp of [false, true]) {
    expect(await act(async () => mayLeave(goOn))).toBe(false);
    expect(chips()).toBe('Sea Weather');
    await answerQuestion(isGivenUp);
    expect(goOn).toHaveBeenCalledTimes(Number(isGivenUp));
  }
  expect(chips()).toBe('Sea');
  expect(refusesClose()).toBe(false);
});

test('while a save is under way nothing is left, and a second press sends nothing', async () => {
  await drawPage(view());
  await pick('wea');
  let answer = (_: TagApiResult<void>) => {};
  save.mockImplementationOnce(() => new Promise((resolve) => (answer = resolve)));
  await click(button('Save'));
  await click(button('Save'));
  expect(save).toHaveBeenCalledTimes(1);
  expect([isFieldWriting(), mayLeave(() => {})]).toEqual([true, false]);
  await expect(answerQuestion(true)).rejects.toThrow('Nothing is asked.');
  await act(async () => answer({ ok: false, error: 'failed' }));
  expect(isFieldWriting()).toBe(false);
  expect(has('Your changes have not been confirmed')).toBe(true);
  expect(chips()).toBe('Sea Weather');
});

test('tags changed elsewhere in the meantime are not overwritten', async () => {
  await drawPage(view());
  await pick('wea');
  stored = { ...stored, assignedIds: ['ferry'] };
  await click(button('Save'));
  expect(stored.assignedIds).toEqual(['ferry']);
  expect(has('Your changes have not been confirmed')).toBe(true);
});

test('inside a form the choice goes to the form, which alone saves and asks', async () => {
  let value: TagAssignmentEdit | null = null;
  const onChange = vi.fn((edit: TagAssignmentEdit | null) => {
    value = edit;
  });
  const draw = () => redraw(view({ value, onChange }));
  await drawPage(view({ value, onChange }));
  await pick('wea');
  expect(value).toEqual({ workspacePath: '/w', owner, expectedIds: ['sea'], tagIds: ['sea', 'weather'] });
  await draw();
  expect([chips(), has('Save'), refusesClose(), mayLeave(() => {})]).toEqual([
    'Sea Weather',
    false,
    false,
    true,
  ]);
  await takeOff('Weather');
  expect(value).toBeNull();

  value = { workspacePath: '/w', owner: { ...owner, entityId: 'other' }, expectedIds: [], tagIds: ['ferry'] };
  await draw();
  expect(chips()).toBe('Sea');
});

test('Escape closes the picker alone', async () => {
  await drawPage(view());
  const around = vi.fn();
  window.addEventListener('keydown', around);
  await click(button('Add tag'));
  await press('Escape');
  expect(document.querySelector('[data-tag-picker]')).toBeNull();
  expect(around).not.toHaveBeenCalled();
  window.removeEventListener('keydown', around);
});

test('older tags that could not be carried over are told of in one line each', async () => {
  stored.legacyIssues = [`two\nlines`, 'x'.repeat(300)];
  await drawPage(view());
  expect(has('Older tags, kept as text')).toBe(true);
  expect([...document.querySelectorAll('details li')].map((line) => line.textContent)).toEqual([
    'two lines',
    'x'.repeat(256),
  ]);
});
