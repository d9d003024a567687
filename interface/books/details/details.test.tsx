// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { DocumentRecord, DocumentSaveInput } from '../../../shared/records';
import type { ToolProperties } from '../../editor/panel/tools';
import { SaveSession } from '../../editor/saving/saveSession';
import { newDocument } from '../../standIn/sample';
import { button, click, drawPage, enter, field, press } from '../../standIn/testPage';
import { ChapterDetailsMenu } from './ChapterDetailsMenu';

/**
 * The id equals the type unless `changes` names another. The spread comes last, so it can override
 * any default, as `letters` does with its own id.
 */
const make = (type: DocumentRecord['type'], changes: Partial<DocumentRecord> = {}) =>
  newDocument({ id: type, projectId: 'p', type, title: type, ...changes });
/**
 * `open` lists this newsletter beside the opened document in each test, so a chapter with
 * `parentId: 'letters'` can be recognised as part of a newsletter.
 */
const letters = make('manuscript', { id: 'letters', manuscriptKind: 'newsletter' });

/** Opens the popover for a document, with a real `SaveSession`. */
async function open(document: DocumentRecord, save = vi.fn()) {
  const text = { html: '' };
  const saving = new SaveSession({
    save: async (input: DocumentSaveInput) => {
      // Awaited before the return, so a mock that rejects makes the whole save fail and no
      // document comes back.
      await save(input);
      return { document: { ...document, ...input } as DocumentRecord };
    },
    // The timer never calls back. Nothing is saved because time passes, so the tests call `flush`
    // to get the pending changes written.
    startTimer: () => () => {},
    onSaved() {},
    onFailed() {},
  });
  saving.attach({ text, html: () => '', countWords: () => 0, load() {}, setEditable() {} });
  saving.show(document);
  // The cast is needed because just the three properties given here are filled in, not all of
  // `ToolProperties`.
  const tool = { saving, document, panel: { documents: [letters, document] } } as unknown as ToolProperties;
  await drawPage(<ChapterDetailsMenu {...tool} />);
  await click(window.document.querySelector('button') as HTMLButtonElement);
  return saving;
}
/**
 * The result follows the order of this list, not the order on the page. With no dialog open the
 * optional chain gives `undefined`, so the list is empty.
 */
const shown = () =>
  ['Writing stage', 'Status', 'Scene role', 'Chapter description', 'Page appearance', 'Publish to'].filter(
    (label) => document.querySelector('[role="dialog"]')?.textContent?.includes(label),
  );

test.each([
  ['a chapter', make('chapter'), 'Writing stage, Scene role, Chapter description, Page appearance'],
  ['a scene', make('scene'), 'Writing stage, Scene role, Chapter description'],
  ['a section', make('section'), 'Writing stage, Page appearance'],
  ['a note', make('note'), 'Writing stage, Page appearance'],
  ['a post', make('article'), 'Status, Page appearance, Publish to'],
  ['a newsletter article', make('article', { articleKind: 'newsletter' }), 'Status, Page appearance'],
  [
    'a chapter of a newsletter',
    make('chapter', { parentId: 'letters' }),
    'Status, Chapter description, Page appearance',
  ],
])('%s has its own details', async (_, document, fields) => {
  await open(document);
  expect(shown().join(', ')).toBe(fields);
});

test('choices made at once all stay, also when the first save fails', async () => {
  // The first call rejects and later calls resolve, so the choices must survive one failed save.
  const save = vi.fn().mockRejectedValueOnce(new Error('disk full'));
  const saving = await open(make('article', { status: 'archived' }), save);
  // The stored status `archived` appears in the field as `completed`. Choosing `completed` further
  // down is saved as `final`.
  expect(field('Status').value).toBe('completed');
  await enter(field('Status'), 'writing');
  await enter(field('Publish to'), 'medium');
  await click(button('Indented'));
  await enter(field('Status'), 'completed');
  await saving.flush();
  expect(saving.hasPendingSave()).toBe(false);
  // `lastCall` is the list of arguments, hence the array around the record. One call must carry
  // all three fields, including those chosen before the status changed again.
  expect(save.mock.lastCall).toMatchObject([
    { status: 'final', publicationTarget: 'medium', paragraphStyle: 'indented' },
  ]);
});

test('a description is kept when Escape closes the menu over it, and a scene role can be taken back', async () => {
  const save = vi.fn();
  const saving = await open(make('scene', { sceneType: 'dialogue' }), save);
  await enter(field('Scene role'), '');
  await enter(field('Chapter description'), 'Ysa waits. ');
  // Escape is pressed while the field still has focus, so the text must be kept without the field
  // being left first.
  field('Chapter description').focus();
  await press('Escape');
  expect(shown()).toEqual([]);
  await saving.flush();
  // The empty choice is saved as `null`, and the space typed at the end of the description is
  // gone.
  expect(save.mock.lastCall).toMatchObject([{ sceneType: null, subtitle: 'Ysa waits.' }]);
});
