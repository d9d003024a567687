// @vitest-environment jsdom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { SecretRecord, SecretSaveInput } from '../../../shared/records';
import { button, click, drawPage, enter, field, redraw } from '../../standIn/testPage';
import { SecretsTab } from './SecretsTab';
import type { StoryListTabProperties } from './StoryListTab';

const secret = (id: string, manuscriptId: string | null = null) =>
  ({
    ...{ id, title: id, manuscriptId, projectId: 'p', customFields: { kept: true } },
    ...{ description: '', revealPoint: '', knownBy: '', hiddenFrom: '' },
  }) as unknown as SecretRecord;

let stored: SecretRecord[];
const save = vi.fn(async (input: SecretSaveInput) => {
  const saved = { ...input } as SecretRecord;
  stored = stored.map((record) => (record.id === saved.id ? saved : record));
  return { secret: saved, secrets: stored };
});
const list = vi.fn(async () => stored);

beforeEach(() => {
  vi.clearAllMocks();
  stored = [secret('Bell'), secret('Rope', 'book'), secret('Tide', 'other')];
  Object.assign(window, { lorewick: { secrets: { list, save } } });
});

const tab = (change: Partial<StoryListTabProperties> = {}) => (
  <SecretsTab
    {...{ projectId: 'p', documents: [], focusEntityId: null, entityLinksEnabled: false }}
    onEntityFocusHandled={() => {}}
    onLinkNavigate={async () => {}}
    {...change}
  />
);
const rows = () => [...document.querySelectorAll('li')].map((row) => row.textContent).join();
const title = () => document.querySelector<HTMLInputElement>('h2 input')?.value;
const leave = (element: HTMLElement) => act(async () => element.blur());

test('lists what belongs to the book and to all books', async () => {
  await drawPage(tab());
  expect(rows()).toBe('Bell,Rope,Tide');
  await redraw(tab({ manuscriptId: 'book' }));
  expect(rows()).toBe('Bell,Rope');
  await redraw(tab({ manuscriptId: null }));
  expect(rows()).toBe('Bell');
});

test('stays with a secret that could not be saved, and saves it with everything it holds', async () => {
  await drawPage(tab());
  save.mockRejectedValueOnce(new Error('The disk is full.')).mockRejectedValueOnce(new Error('Still full.'));
  await click(field('Known by'));
  await enter(field('Known by'), 'Ysa');
  await leave(field('Known by'));
  await click(button('Rope'));
  expect(title()).toBe('Bell');
  expect(field('Known by').value).toBe('Ysa');
  expect(document.body.textContent).toContain('The disk is full.');

  await click(button('Rope'));
  expect(title()).toBe('Rope');
  expect(stored.find(({ id }) => id === 'Bell')).toMatchObject({
    knownBy: 'Ysa',
    customFields: { kept: true },
  });
});

test('opens the secret that another page asks for, and keeps what was being typed', async () => {
  const onEntityFocusHandled = vi.fn();
  await drawPage(tab());
  await enter(field('Hidden from'), 'Tam');
  await redraw(tab({ focusEntityId: 'Tide', onEntityFocusHandled }));
  expect(title()).toBe('Tide');
  expect(onEntityFocusHandled).toHaveBeenCalledOnce();
  expect(stored.find(({ id }) => id === 'Bell')?.hiddenFrom).toBe('Tam');
});

test('shows what was typed last to who comes back while it is still being saved', async () => {
  await drawPage(tab());
  const after = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
  save.mockImplementationOnce((input) => after(10).then(() => save(input)));
  list.mockImplementationOnce(async () => {
    const read = stored;
    await after(20);
    return read;
  });
  await enter(field('Known by'), 'Ysa');
  await drawPage(tab());
  await act(() => after(50));
  expect(field('Known by').value).toBe('Ysa');
});

test('says when the list could not be read, and reads it again', async () => {
  list.mockRejectedValueOnce(new Error('busy'));
  await drawPage(tab({ projectId: 'another' }));
  await click(button('Try again'));
  expect(rows()).toBe('Bell,Rope,Tide');
});
