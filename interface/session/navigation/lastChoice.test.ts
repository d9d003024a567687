// @vitest-environment jsdom
import { expect, onTestFinished, test, vi } from 'vitest';
import { newDocument } from '../../standIn/sample';
import type { SessionContext } from '../context';
import { createArticle, createChapter, createManuscript } from '../create';
import { importDocuments } from '../importDocuments';
import { later, openTestSession } from '../testSession';
import { registerForm } from '../unsavedWork';
import { followWriting, isInField } from './lastChoice';
import { navigateToLink } from './links';
import { changeSection, openChapter, pressSection } from './moves';

/** A session in a chapter, with a host that responds when the test says so. */
function write() {
  const host = later<void>();
  const brought = newDocument({ id: 'brought', projectId: 'varnmoor', type: 'chapter', title: 'Brought' });
  const bring = async () => {
    await host.promise;
    const documents = [...session.state().documents, brought];
    return { document: brought, documents, importedDocuments: [brought] };
  };
  const session = openTestSession(
    {},
    {
      documents: {
        createChapter: bring,
        createManuscript: bring,
        createWorkspaceDocument: bring,
        importDocuments: bring,
      },
      graph: { resolveNode: () => host.promise.then(() => null) },
    },
  );
  openChapter(session.ctx, 'low-water-1');
  const place = () => {
    const { activeSection, selectedDocumentId } = session.state();
    return `${activeSection} ${selectedDocumentId}`;
  };
  return { ...session, host, place };
}

const late: [string, (ctx: SessionContext) => Promise<void>, string][] = [
  ['a new chapter', (ctx) => createChapter(ctx, 'low-water'), 'editor brought'],
  ['a new book', (ctx) => createManuscript(ctx), 'editor brought'],
  ['a new post', createArticle, 'editor brought'],
  ['an import', importDocuments, 'library brought'],
  ['a link', (ctx) => navigateToLink(ctx, 'character', 'mara'), 'characters low-water-1'],
];

test.each(late)('%s opens for whoever waits', async (_, begin, expected) => {
  const { ctx, host, place } = write();
  const end = begin(ctx);
  host.answer();
  await end;
  expect(place()).toBe(expected);
});

const meanwhile: [string, (ctx: SessionContext) => unknown, string][] = [
  ['has gone to another page', (ctx) => changeSection(ctx, 'notes'), 'notes low-water-1'],
  [
    'has gone and come back',
    (ctx) => ['low-water-2', 'low-water-1'].map((id) => openChapter(ctx, id)),
    'editor low-water-1',
  ],
  [
    'writes on',
    () => document.body.dispatchEvent(new InputEvent('input', { bubbles: true })),
    'editor low-water-1',
  ],
  [
    'goes into a field with the Tab key',
    () => {
      const field = document.body.appendChild(document.createElement('textarea'));
      field.dispatchEvent(new KeyboardEvent('keyup', { key: 'Tab', bubbles: true }));
      return () => field.remove();
    },
    'editor low-water-1',
  ],
  [
    'changes a form',
    () => registerForm({ isUnsaved: () => true, mayLeave: () => true }),
    'editor low-water-1',
  ],
  ['opens a dialog', () => registerForm({ isUnsaved: () => false }), 'editor low-water-1'],
];

test.each(meanwhile)('nothing late takes an author away who %s', async (_, moveOn, expected) => {
  onTestFinished(followWriting());
  for (const [name, begin] of late) {
    const { ctx, host, place, state } = write();
    const end = begin(ctx);
    const undo = moveOn(ctx);
    host.answer();
    await end;
    if (typeof undo === 'function') undo();
    expect([name, place()]).toEqual([name, expected]);
    expect(state().documents.some(({ id }) => id === 'brought')).toBe(name !== 'a link');
  }
});

test('whoever presses again after going elsewhere waits for the same page, and for another book gets another', async () => {
  const { ctx, host, place, state } = write();
  const made = vi.spyOn(ctx.bridge.documents, 'createChapter');
  const ends = [createChapter(ctx, 'low-water')];
  changeSection(ctx, 'notes');
  ends.push(createChapter(ctx, 'saltmarrow'), createChapter(ctx, 'low-water'));
  host.answer();
  await Promise.all(ends);
  expect(made).toHaveBeenCalledTimes(2);
  expect([place(), state().activeBookId]).toEqual(['editor brought', 'low-water']);
});

test('a press on the open section begins its page anew, and every move takes the notice away', () => {
  const { ctx, state } = write();
  pressSection(ctx, 'characters');
  ctx.store.setState({ navigationNotice: 'items.enable' });
  expect(state().navigationNotice).toBe('items.enable');
  pressSection(ctx, 'characters');
  expect(state()).toMatchObject({ sectionVisits: 1, navigationNotice: null });
  ctx.store.setState({ navigationNotice: 'items.enable' });
  openChapter(ctx, 'low-water-2');
  expect(state()).toMatchObject({ sectionVisits: 1, navigationNotice: null });
});

test('a field that was entered after the move keeps the focus, the one that led there does not', () => {
  onTestFinished(followWriting());
  const { ctx } = write();
  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  changeSection(ctx, 'notes');
  expect(isInField()).toBe(false);
  field.dispatchEvent(new MouseEvent('pointerdown', { bubbles: true }));
  expect(isInField()).toBe(true);
  field.remove();
});
