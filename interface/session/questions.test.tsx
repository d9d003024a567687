// @vitest-environment jsdom
import { act, useState } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import { answerQuestion, button, drawPage, field, press } from '../standIn/testPage';
import { changeSection } from './navigation/moves';
import { ask, mayLeaveNow, withdrawQuestion } from './questions';
import { openTestSession } from './testSession';
import { useUnsavedField } from './useUnsavedField';

const answers: boolean[] = [];
const begin = () =>
  act(async () => void ask('Delete "Ebb"?', 'Delete').then((agreed) => answers.push(agreed)));
const isAsked = () => document.querySelector('[role="dialog"]') !== null;
const pause = () => vi.spyOn(performance, 'now').mockReturnValue(performance.now() + 500);

beforeEach(async () => {
  vi.restoreAllMocks();
  answers.length = 0;
  await drawPage(<input aria-label="Title" />);
  document.querySelector('input')?.focus();
  return () => act(async () => withdrawQuestion());
});

/** Dispatches a key to the focused button. Returns whether the browser would click it: nobody prevented the default. */
async function presses(key: string, repeat = false): Promise<boolean> {
  let isHeld = false;
  const note = (event: Event) => {
    isHeld = event.defaultPrevented;
  };
  window.addEventListener('keydown', note, { once: true });
  await press(key, { repeat });
  return !isHeld;
}

test('whoever is typing, or holds a key down, answers nothing by accident', async () => {
  await begin();
  expect(document.activeElement).toBe(button('Cancel'));
  // The `keypress` of a key whose `keydown` went to another field.
  const rest = new KeyboardEvent('keypress', { key: 'Enter', charCode: 13, bubbles: true, cancelable: true });
  button('Cancel').dispatchEvent(rest);
  expect(rest.defaultPrevented).toBe(true);
  expect([await presses('Enter'), await presses('e'), await presses(' ')]).toEqual([false, true, false]);
  pause();
  expect(await presses('Enter', true)).toBe(false);
  pause();
  expect(await presses('Enter')).toBe(true);
  await presses('Tab');
  expect(await presses('Enter')).toBe(true);
});

test.each<[string, () => unknown]>([
  ['the window closes', () => window.dispatchEvent(new Event('beforeunload'))],
  ['its page goes', () => changeSection(openTestSession().ctx, 'notes')],
  ['Escape is pressed', () => press('Escape')],
])('it is refused when %s, and the focus is where it was', async (_, happens) => {
  await begin();
  await begin();
  expect(answers).toEqual([false]); // a second question is refused while one is open
  await act(async () => void (await happens()));
  expect([answers, isAsked()]).toEqual([[false, false], false]);
  expect(document.activeElement?.tagName).toBe('INPUT');
});

function Line({ name }: { name: string }) {
  const [text, setText] = useState('typed');
  const line = useUnsavedField(text !== '', false, () => setText(''));
  return <input ref={line} aria-label={name} value={text} readOnly />;
}

test('each edit is given up for itself, also by whoever waits for the answers', async () => {
  const lines = ['Title', 'Link'];
  await drawPage(lines.map((name) => <Line key={name} name={name} />));
  const typed = () => lines.map((name) => field(name).value);
  const leave = async (...given: boolean[]) => {
    let isFree: Promise<boolean> | undefined;
    await act(async () => {
      isFree = mayLeaveNow();
    });
    for (const isGivenUp of given) await answerQuestion(isGivenUp);
    return isFree;
  };
  expect([await leave(false), typed()]).toEqual([false, ['typed', 'typed']]);
  expect([await leave(true, false), typed()]).toEqual([false, ['', 'typed']]);
  expect([await leave(true), typed()]).toEqual([true, ['', '']]);
});

function Folded() {
  const [text, setText] = useState('typed');
  useUnsavedField(text !== '', false, () => setText(''));
  return null;
}

test('an edit that is out of sight is asked about when it keeps the window open', async () => {
  await drawPage(<Folded />);
  const closes = async () => {
    const event = new Event('beforeunload', { cancelable: true });
    await act(async () => void window.dispatchEvent(event));
    return !event.defaultPrevented;
  };
  expect([await closes(), isAsked()]).toEqual([false, true]);
  expect([await closes(), isAsked()]).toEqual([false, true]);
  await answerQuestion(true);
  expect([await closes(), isAsked()]).toEqual([true, false]);
});

test('it is refused when nobody could answer it', async () => {
  document.body.inert = true;
  await begin();
  document.body.inert = false;
  expect([answers, isAsked()]).toEqual([[false], false]);
});
