// @vitest-environment jsdom
import { useEffect, useState } from 'react';
import { expect, test, vi } from 'vitest';
import { button, click, drawPage, press } from '../../standIn/testPage';
import { ConfirmDialog } from '../../ui';
import { recoverLostFocus } from './lostFocus';

/**
 * A list whose entries are deleted through a dialog. The entries are keyed by their note, so React
 * removes the very `li` that held the focused button, instead of changing texts and removing the
 * last one. The cleanup returned by `recoverLostFocus` ends the listening when the component goes.
 */
function Notes() {
  const [notes, setNotes] = useState(['Tides', 'Ferries', 'Bells']);
  const [asked, setAsked] = useState<string | null>(null);
  useEffect(recoverLostFocus, []);
  return (
    <main>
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
            // Both states are set in one handler, so React removes the entry and the dialog
            // together.
            setNotes(notes.filter((note) => note !== asked));
            setAsked(null);
          }}
        />
      )}
    </main>
  );
}

// Covers both neighbours. After "Ferries" the next sibling is "Bells"; "Bells" is then the last
// entry and has no next sibling, so the previous one, "Tides", is taken.
test('after a deletion, the next entry of the list has the focus', async () => {
  await drawPage(<Notes />);
  const remove = async (note: string) => {
    // The focus is set explicitly so that `focusin` records this button as the last one outside a
    // dialog. Without that record, its removal would go unnoticed.
    button(note).focus();
    await click(button(note));
    await click(button('Delete'));
  };
  await remove('Ferries');
  await vi.waitFor(() => expect(document.activeElement).toBe(button('Bells')));
  await remove('Bells');
  await vi.waitFor(() => expect(document.activeElement).toBe(button('Tides')));
});

// The deleted button sits directly in `main`, not in a list, so no neighbour is tried. Normally a
// removal within the page is left to the browser, but here the focus was last in a dialog, and so
// the page has to receive it.
test('the page has the focus after a dialog has deleted the open record', async () => {
  function Profile() {
    const [step, setStep] = useState<'shown' | 'asked' | 'deleted'>('shown');
    useEffect(recoverLostFocus, []);
    return (
      <main>
        {step !== 'deleted' && (
          <button type="button" onClick={() => setStep('asked')}>
            Ysa
          </button>
        )}
        {step === 'asked' && (
          <ConfirmDialog
            title="Delete?"
            confirmLabel="Delete"
            onCancel={() => {}}
            onConfirm={() => setStep('deleted')}
          />
        )}
      </main>
    );
  }
  await drawPage(<Profile />);
  button('Ysa').focus();
  await click(button('Ysa'));
  await click(button('Delete'));
  await vi.waitFor(() => expect(document.activeElement?.tagName).toBe('MAIN'));
});

test('a menu that closes at the same time restores the focus itself', async () => {
  await drawPage(<Notes />);
  button('Ferries').focus();
  await click(button('Ferries'));
  await click(button('Delete'));
  // Stands for a menu that gives the focus back before the delay is over. The blur matters: with
  // "Tides" still focused, the check of the active element alone would stop the recovery. Now it
  // has to stop because another element was recorded in the meantime.
  button('Tides').focus();
  button('Tides').blur();
  // Longer than the delay of 100 ms. Waiting for the expected state with `waitFor` would prove
  // nothing, as the body has the focus from the start.
  await new Promise((resolve) => setTimeout(resolve, 150));
  expect(document.activeElement).toBe(document.body);
});

// The changed key makes React replace `main` as a whole. The removal is then reported for its
// parent, which contains the new page, and that page is looked up after the delay, so it isn't the
// detached one.
test('after navigation, the new page has the focus', async () => {
  function Pages() {
    const [isBookOpen, setBookOpen] = useState(false);
    useEffect(recoverLostFocus, []);
    return (
      <main key={String(isBookOpen)}>
        {isBookOpen ? (
          'Low Water'
        ) : (
          <button type="button" onClick={() => setBookOpen(true)}>
            Open
          </button>
        )}
      </main>
    );
  }
  await drawPage(<Pages />);
  button('Open').focus();
  await click(button('Open'));
  await vi.waitFor(() => expect(document.activeElement?.tagName).toBe('MAIN'));
});

// The sidebar is removed from the `div` that also holds `main`, which counts like a change of
// page. The focus goes to `main` itself and not to the button in it.
test('the page itself has the focus after the sidebar with the focused button was hidden', async () => {
  function Frame() {
    const [isShown, setShown] = useState(true);
    useEffect(recoverLostFocus, []);
    return (
      <div>
        {isShown && (
          <aside>
            <button type="button" onClick={() => setShown(false)}>
              Ebb
            </button>
          </aside>
        )}
        <main>
          <button type="button">Leave the chapter</button>
        </main>
      </div>
    );
  }
  await drawPage(<Frame />);
  button('Ebb').focus();
  await click(button('Ebb'));
  await vi.waitFor(() => expect(document.activeElement?.tagName).toBe('MAIN'));
});

// There is no `main` here, so the removal can't count as within the page, and the nearest tab
// panel around the removed button is focused.
test('a panel has the focus after the clicked button in it was removed', async () => {
  function Panel() {
    const [isAnswered, setAnswered] = useState(false);
    useEffect(recoverLostFocus, []);
    return (
      <aside>
        <div role="tabpanel">
          {!isAnswered && (
            <button type="button" onClick={() => setAnswered(true)}>
              Write on
            </button>
          )}
        </div>
      </aside>
    );
  }
  await drawPage(<Panel />);
  button('Write on').focus();
  await click(button('Write on'));
  await vi.waitFor(() => expect(document.activeElement?.role).toBe('tabpanel'));
});

// Two reasons for leaving the focus alone. In the `div`, the removed button was no list entry. In
// the `ul`, "Export" would be the neighbour to focus, but the removed element was a text field,
// and a space typed next would press that button.
test.each([
  ['a button beside others', <button type="button">Save</button>],
  ['a field in a list', <input aria-label="Save" />],
])('the next key clicks no button after %s was removed', async (_, control) => {
  function Form() {
    const [isShown, setShown] = useState(true);
    useEffect(recoverLostFocus, []);
    const Holder = control.type === 'input' ? 'ul' : 'div';
    return (
      <main>
        <Holder onKeyDown={() => setShown(false)}>
          {isShown && control}
          <button type="button">Export</button>
        </Holder>
      </main>
    );
  }
  await drawPage(<Form />);
  // Finds the control under test, because it comes before "Export" in the document. The key
  // pressed next bubbles to the holder, whose handler removes the control.
  document.querySelector<HTMLElement>('main :is(button, input)')?.focus();
  await press('a');
  // Outlasts the delay of 100 ms, so a recovery that did happen would be seen.
  await new Promise((resolve) => setTimeout(resolve, 150));
  expect(document.activeElement).toBe(document.body);
});
