// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { DocumentRecord } from '../../../../shared/records';
import type { ToolProperties } from '../../../editor/panel/tools';
import { newDocument } from '../../../standIn/sample';
import { button, click, drawPage, enter, field, press, redraw } from '../../../standIn/testPage';
import { NoteLinkPicker } from './NoteLinkPicker';
import { getNoteLinkTargets } from './noteLinks';

/**
 * The title doubles as the id, so a parent can be given by its title.
 */
const make = (type: DocumentRecord['type'], title: string, parentId: string | null = null) =>
  newDocument({ id: title, projectId: 'p', type, title, parentId });
/**
 * The post comes first and the books last, so the expected order can only come from grouping and
 * sorting. "Astray" names a parent that has no document, and the scene and the research document
 * must not be offered.
 */
const documents = [
  make('article', 'Ferries'),
  make('chapter', 'Ebb', 'Saltmarrow'),
  make('chapter', 'Astray', 'a deleted book'),
  make('manuscript', 'Saltmarrow'),
  make('manuscript', 'Low Water'),
  make('scene', 'The pier', 'Ebb'),
  make('research', 'Tides'),
];
const terms = { manuscripts: 'Books', chapters: 'Chapters' };

test('a note can hang under books, chapters and posts, in this order and by name', () => {
  expect(getNoteLinkTargets(documents, terms).map(({ label, groupLabel }) => [groupLabel, label])).toEqual([
    ['Books', 'Low Water'],
    ['Books', 'Saltmarrow'],
    ['Chapters', 'Astray'],
    ['Chapters', 'Saltmarrow · Ebb'],
    ['Posts', 'Ferries'],
  ]);
});

const updateNoteMetadata = vi.fn();
const onDocumentsChanged = vi.fn();
/**
 * The cast allows a panel with just the three properties that the picker reads.
 */
const picker = (parentId: string | null) => {
  const panel = { documents, terms, onDocumentsChanged };
  return (
    <NoteLinkPicker
      {...({ document: make('note', 'Boots', parentId), panel } as unknown as ToolProperties)}
    />
  );
};
const edit = () => click(button('Change where this note is linked'));
/**
 * The picker has a paragraph only while its form is closed.
 */
const line = () => document.querySelector('p')?.textContent;

beforeEach(() => {
  // `mockReset` also removes the answers set by a test, so the default answer has to be set again
  // after it.
  for (const call of [updateNoteMetadata, onDocumentsChanged]) call.mockReset();
  updateNoteMetadata.mockResolvedValue({ documents });
  Object.assign(window, { lorewick: { documents: { updateNoteMetadata } } });
});

test('a note under a scene keeps it until another place is chosen', async () => {
  await drawPage(picker('The pier'));
  expect(line()).toContain('The pier');
  await edit();
  // A scene is no regular target; the field can hold it because the picker adds an option for the
  // current parent.
  expect(field('Linked to').value).toBe('The pier');
  await click(button('Save'));
  expect(updateNoteMetadata).toHaveBeenLastCalledWith({ documentId: 'Boots', parentId: 'The pier' });
  // The mocked answer doesn't change the `document` prop, so the form opens at "The pier" again.
  await edit();
  await enter(field('Linked to'), 'none');
  await click(button('Save'));
  expect(updateNoteMetadata).toHaveBeenLastCalledWith({ documentId: 'Boots', parentId: null });
  expect(onDocumentsChanged).toHaveBeenLastCalledWith(documents);
  // Stands in for the panel, which passes the note on with its new parent.
  await redraw(picker(null));
  expect(line()).toContain('Standalone note');
});

test('a choice outlives a failed save, and nothing but "Save" stores it', async () => {
  await drawPage(picker('Ebb'));
  await edit();
  await enter(field('Linked to'), 'Ferries');
  await press('Escape');
  await edit();
  // Escape has dropped "Ferries", so the form starts from the stored parent.
  expect(field('Linked to').value).toBe('Ebb');
  await enter(field('Linked to'), 'Ferries');
  await click(button('Cancel'));
  expect(updateNoteMetadata).not.toHaveBeenCalled();

  // Rejects a single call; later ones get the default answer again.
  updateNoteMetadata.mockRejectedValueOnce(new Error('disk full'));
  await edit();
  await enter(field('Linked to'), 'Ferries');
  await click(button('Save'));
  expect(document.querySelector('[role="alert"]')?.textContent).toBe('Could not save note details.');
  expect(field('Linked to').value).toBe('Ferries');
  // The edit began under "Ebb". With another parent in the props it no longer counts, so the line
  // replaces the form.
  await redraw(picker('Saltmarrow')); // meanwhile the note was attached to another book
  expect(line()).toContain('Saltmarrow');
});
