// @vitest-environment jsdom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ItemRecord } from '../../shared/records';
import { drawPage, redraw } from '../standIn/testPage';
import { forgetStoryLists, storyList, useStoryList } from './storyLists';
import { later } from './testSession';

const item = (name: string) => ({ id: name, name }) as ItemRecord;
const listProject = vi.fn<(projectId: string) => Promise<ItemRecord[]>>();

beforeEach(() => {
  forgetStoryLists();
  listProject.mockReset().mockImplementation(async () => [item('Oar')]);
  Object.assign(window, { lorewick: { items: { listProject } } });
});

function Items({ projectId = 'p' }) {
  const { value, isFresh, hasFailed } = useStoryList('item', projectId);
  return `${value?.map(({ name }) => name)} ${isFresh ? 'fresh' : ''}${hasFailed ? 'failed' : ''}`;
}
const shown = () => document.body.textContent?.trim();

test('a list that was left is shown at once, and then the newest', async () => {
  await drawPage(<Items />);
  expect(shown()).toBe('Oar fresh');
  await redraw(null);
  const answer = later<ItemRecord[]>();
  listProject.mockReturnValueOnce(answer.promise);
  await redraw(<Items />);
  expect(shown()).toBe('Oar');
  await act(async () => answer.answer([item('Oar'), item('Rope')]));
  expect(shown()).toBe('Oar,Rope fresh');
});

test('an answer that was asked for before a save does not bring the older list back', async () => {
  const answer = later<ItemRecord[]>();
  listProject.mockReturnValueOnce(answer.promise);
  await drawPage(<Items />);
  await act(async () => storyList('item', 'p').replace([item('Lamp')]));
  await act(async () => answer.answer([item('Oar')]));
  expect(shown()).toBe('Lamp fresh');
});

test('views of one list ask for it together, and again once it is outdated', async () => {
  const both = (
    <>
      <Items />
      <Items />
    </>
  );
  await drawPage(both);
  expect(listProject).toHaveBeenCalledTimes(1);
  await act(async () => storyList('item', 'p').outdate());
  expect(listProject).toHaveBeenCalledTimes(2);
  listProject.mockRejectedValueOnce(new Error('closed'));
  await redraw(<Items projectId="q" />);
  expect(shown()).toBe('undefined failed');
});
