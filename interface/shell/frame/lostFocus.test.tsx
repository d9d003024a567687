// @vitest-environment jsdom
import { act, useEffect, useRef, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { button, click, drawPage } from '../../testPage';
import { ConfirmDialog } from '../../ui';
import { followLostFocus } from './lostFocus';

function Notes() {
  const [notes, setNotes] = useState(['Tides', 'Ferries', 'Bells']);
  const [asked, setAsked] = useState<string | null>(null);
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
          }}
        >
          {asked}
        </ConfirmDialog>
      )}
    </main>
  );
}

test('after a deletion the focus is on the neighbour, and on the page when nothing is left', async () => {
  // jsdom measures nothing: every control counts as visible.
  vi.spyOn(Element.prototype, 'getClientRects').mockReturnValue([{}] as unknown as DOMRectList);
  await drawPage(<Notes />);
  const remove = async (note: string) => {
    await click(button(note));
    await click(button('Delete'));
    await act(() => new Promise((resolve) => setTimeout(resolve, 150)));
    return document.activeElement;
  };
  expect(await remove('Ferries')).toBe(button('Bells'));
  expect(await remove('Bells')).toBe(button('Tides'));
  expect(await remove('Tides')).toBe(document.querySelector('main'));
});
