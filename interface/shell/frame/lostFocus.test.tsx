// @vitest-environment jsdom
import { act, useEffect, useRef, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { button, click, drawPage, field } from '../../testPage';
import { ConfirmDialog } from '../../ui';
import { useToast } from '../toasts';
import { followLostFocus } from './lostFocus';

function Notes() {
  const [notes, setNotes] = useState(['Tides', 'Ferries', 'Bells']);
  const [asked, setAsked] = useState<string | null>(null);
  const [hasHint, setHasHint] = useState(true);
  const { showToast } = useToast();
  const page = useRef<HTMLElement>(null);
  useEffect(() => followLostFocus(() => page.current), []);
  return (
    <main ref={page}>
      <input aria-label="Search" />
      <ul>
        {notes.map((note) => (
          <li key={note}>
            <button type="button" onClick={() => setAsked(note)}>
              {note}
            </button>
          </li>
        ))}
      </ul>
      {asked && (
        <ConfirmDialog
          title="Delete?"
          confirmLabel="Delete"
          onCancel={() => setAsked(null)}
          onConfirm={() => {
            setNotes(notes.filter((note) => note !== asked));
            setAsked(null);
            if (asked === 'Ferries') showToast('Deleted');
          }}
        >
          {asked}
          {hasHint && (
            <button type="button" onClick={() => setHasHint(false)}>
              Hide hint
            </button>
          )}
        </ConfirmDialog>
      )}
    </main>
  );
}

test('the focus is on the neighbour of what was deleted, and where it was before a toast was closed', async () => {
  // jsdom measures nothing: every control counts as visible.
  vi.spyOn(Element.prototype, 'getClientRects').mockReturnValue([{}] as unknown as DOMRectList);
  await drawPage(<Notes />);
  const press = async (...names: string[]) => {
    for (const name of names) await click(button(name));
    await act(() => new Promise((resolve) => setTimeout(resolve, 150)));
    return document.activeElement;
  };
  expect(await press('Ferries', 'Hide hint')).toBe(
    document.querySelector('[role=dialog], [role=alertdialog]'),
  );
  await press('Cancel');
  const remove = (note: string) => press(note, 'Delete');
  expect(await remove('Ferries')).toBe(button('Bells'));
  field('Search').focus();
  expect(await press('Close')).toBe(field('Search'));
  expect(await remove('Bells')).toBe(button('Tides'));
  expect(await remove('Tides')).toBe(document.querySelector('main'));
});
