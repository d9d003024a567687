// @vitest-environment jsdom
import { act } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { drawPage } from '../../standIn/testPage';
import { type ToastContextValue, useToast } from '.';

let toasts: ToastContextValue;
let draws = 0;
function View() {
  toasts = useToast();
  draws++;
  return null;
}

const shown = () => [...document.querySelectorAll('[role="status"]')].map((toast) => toast.textContent);
beforeEach(async () => {
  vi.useFakeTimers();
  draws = 0;
  await drawPage(<View />);
});
afterEach(() => vi.useRealTimers());

test('the last four toasts are shown, each with its own timeout', () => {
  act(() => {
    for (const message of ['one', 'two', 'three']) toasts.showToast(message);
    toasts.showToast('four', 'success');
    toasts.showToast('five', 'error');
  });
  expect(shown()).toEqual(['two', 'three', 'four', 'five']);
  act(() => vi.advanceTimersByTime(9_000));
  expect(shown()).toEqual(['four', 'five']);
  act(() => vi.advanceTimersByTime(1_000));
  expect(shown()).toEqual(['five']);
  act(() => vi.advanceTimersByTime(2_000));
  expect(shown()).toEqual([]);
  expect(draws).toBe(1);
});

test('a repeated toast is shown once and keeps its timeout', () => {
  const show = () => act(() => toasts.showToast('No connection', 'info', { dedupeKey: 'offline' }));
  show();
  act(() => vi.advanceTimersByTime(5_000));
  show();
  expect(shown()).toEqual(['No connection']);
  act(() => vi.advanceTimersByTime(4_000));
  expect(shown()).toEqual([]);
  show();
  expect(shown()).toEqual(['No connection']);
  act(() => document.querySelector<HTMLButtonElement>('[aria-label="Close"]')?.click());
  expect(shown()).toEqual([]);
});

test('a lasting toast stays until the author closes it', () => {
  act(() => toasts.showToast('The disk is full', 'error', { lasting: true }));
  act(() => {
    for (const message of ['one', 'two', 'three', 'four', 'five']) toasts.showToast(message);
  });
  expect(shown()).toEqual(['The disk is full', 'two', 'three', 'four', 'five']);
  act(() => vi.advanceTimersByTime(60_000));
  expect(shown()).toEqual(['The disk is full']);
});

test('an achievement waits until the author pauses', () => {
  const text = document.body.appendChild(document.createElement('p'));
  text.setAttribute('contenteditable', 'true');
  const write = () => text.dispatchEvent(new KeyboardEvent('keydown', { key: 'a', bubbles: true }));
  write();
  act(() => toasts.showToast('First words', 'success', { variant: 'achievement' }));
  act(() => vi.advanceTimersByTime(3_000));
  write();
  act(() => vi.advanceTimersByTime(3_000));
  expect(shown()).toEqual([]);
  act(() => vi.advanceTimersByTime(1_000));
  expect(shown()).toEqual(['First words']);
  text.remove();
});

test('achievements are shown one by one and do not replace other toasts', () => {
  const achieve = (message: string) =>
    toasts.showToast(message, 'success', { variant: 'achievement', dedupeKey: message });
  act(() => {
    toasts.showToast('Saved');
    for (const message of ['First words', 'First day', 'First day']) achieve(message);
  });
  expect(shown()).toEqual(['Saved', 'First words']);
  act(() => vi.advanceTimersByTime(4_000));
  expect(shown()).toEqual(['Saved', 'First day']);
  act(() => vi.advanceTimersByTime(10_000));
  expect(shown()).toEqual([]);
  const news: (string | null)[] = [];
  act(() => {
    for (const words of [1, 1_000, 10_000, 25_000, 50_000, 80_000]) achieve(`${words} words`);
  });
  for (let turn = 0; turn < 6; turn++) {
    news.push(...shown());
    act(() => vi.advanceTimersByTime(4_000));
  }
  expect([...new Set(news)]).toEqual(['1 words', '10000 words', '25000 words', '50000 words', '80000 words']);
});
