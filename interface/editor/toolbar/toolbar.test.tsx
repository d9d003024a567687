// @vitest-environment jsdom
import type { Editor } from '@tiptap/core';
import { act } from 'react';
import { expect, test } from 'vitest';
import { button, click, drawPage, enter, field, press } from '../../standIn/testPage';
import { editorWith } from '../document/testEditor';
import { serializeRichTextHtml } from '../document/writeHtml';
import { isEditorPopupTarget } from '../popup/popupOwners';
import { RichTextToolbar, type RichTextToolbarProps } from './RichTextToolbar';

/**
 * `offers` is spread last, so a test can replace the project or switch single tools on.
 */
const draw = (editor: Editor, offers: Partial<RichTextToolbarProps> = {}) =>
  drawPage(<RichTextToolbar editor={editor} projectId="p" {...offers} />);
/**
 * Lists the buttons in document order, so comparing the result also checks their order. An
 * `aria-label` wins over the text: icons in the bar are found by their label, rows of a menu by
 * what they show.
 */
const names = (inside: string) =>
  [...document.querySelectorAll(`${inside} button`)].map(
    (found) => found.getAttribute('aria-label') ?? found.textContent,
  );
/**
 * Counts nested panels separately: a menu with an open submenu gives 2.
 */
const popups = () => document.querySelectorAll('[data-editor-popup]').length;

const short = [
  'Block type',
  'Text alignment',
  'Bold',
  'Italic',
  'Strikethrough',
  'Select text to add a link',
];
const structure = ['Bullet list', 'Numbered list', 'Quote'];
// Each row holds the preset, the buttons of the bar and the items under "More formatting options".
// Null means that the menu isn't opened.
test.each([
  ['minimal', ['Bold', 'Italic', 'Select text to add a link', 'Undo', 'Redo'], null],
  [
    'standard',
    [...short, 'More formatting options', 'Undo', 'Redo'],
    [...structure, 'Text & highlight colors'],
  ],
  [
    'full',
    [...short, 'More formatting options', 'Undo', 'Redo'],
    [
      ...structure,
      'Scene break',
      'Separators',
      'Page break',
      'Insert image',
      'Text & highlight colors',
      'Drop cap',
      'Edit tools',
      'Select text to add a comment',
    ],
  ],
] as const)('what a narrow bar offers with the preset %s', async (preset, bar, more) => {
  // The optional tools are switched on for every preset, so the differences between the rows come
  // from the preset alone.
  await draw(editorWith('<p>a</p>'), { preset, dropCapEnabled: true, commentsEnabled: true });
  expect(names('[role="toolbar"]')).toEqual(bar);
  if (!more) return;
  await click(button('More formatting options'));
  expect(names('[data-editor-popup]')).toEqual(more);
  // Quote can be on or off, so its row is a checkbox item and not a plain one.
  expect(button('Quote').getAttribute('role')).toBe('menuitemcheckbox');
});

test('a colour is chosen in a menu of a menu, and Escape closes one of them', async () => {
  const editor = editorWith('<p>one</p>');
  await draw(editor);
  await click(button('More formatting options'));
  await click(button('Text & highlight colors'));
  const bar = document.querySelector('[role="toolbar"]') as Element;
  // The colour belongs to the bar through two steps: its menu was opened from "More", which was
  // opened from the bar. Bold is in the same bar but opened neither, so it doesn't own the colour.
  expect(isEditorPopupTarget(bar, button('Sage'))).toBe(true);
  expect(isEditorPopupTarget(button('Bold'), button('Sage'))).toBe(false);
  await press('Escape');
  expect(popups()).toBe(1);
  // Escape left "More" open, so the submenu can be opened again from it. Choosing a colour then
  // closes just the submenu.
  await click(button('Text & highlight colors'));
  await click(button('Sage'));
  expect(popups()).toBe(1);
  expect(serializeRichTextHtml(editor)).toContain('data-editor-text-color="sage"');
  await press('Escape');
  expect(popups()).toBe(0);
});

test('a link is saved over the text that was selected', async () => {
  // Stands in for the browser's CSS highlights, which jsdom doesn't provide. `Range` serves merely
  // as a class that can be constructed.
  Object.assign(window, { CSS: { highlights: new Map() }, Highlight: Range });
  const editor = editorWith('<p>write to Anna</p>');
  await draw(editor);
  // Position 0 is before the paragraph and its text starts at 1. "write to " has 9 characters, so
  // "Anna" reaches from 10 to 14.
  act(() => void editor.commands.setTextSelection({ from: 10, to: 14 }));
  await click(button('Link'));
  const address = field('Destination URL');
  // Refused with an alert while the form stays open, so the next address goes into the same field.
  await enter(address, 'localhost:80');
  await click(button('Save'));
  expect(document.querySelector('[role="alert"]')?.textContent).toMatch(/valid http/);
  // The space in front is dropped and `mailto:` is added, as the saved link shows.
  await enter(address, ' anna@example.com');
  await click(button('Save'));
  expect(popups()).toBe(0);
  expect(serializeRichTextHtml(editor)).toMatch(
    /^<p>write to <a [^>]*href="mailto:anna@example.com">Anna<\/a><\/p>$/,
  );
  // Equal numbers mean a caret without a selection. After saving, it is at the end of the link.
  const caret = () => [editor.state.selection.from, editor.state.selection.to];
  expect(caret()).toEqual([14, 14]);

  // A caret between "An" and "na" is enough to edit or remove the whole link, and removing it
  // leaves the caret there.
  act(() => void editor.commands.setTextSelection(12));
  await click(button('Link'));
  expect(field('Destination URL').value).toBe('mailto:anna@example.com');
  await click(button('Remove link'));
  expect(serializeRichTextHtml(editor)).toBe('<p>write to Anna</p>');
  expect(caret()).toEqual([12, 12]);
});
