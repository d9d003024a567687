// @vitest-environment jsdom
import { act } from 'react';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ItemRecord } from '../../shared/records';
import { drawPage, redraw } from '../standIn/testPage';
import { forgetStoryLists, type StoryList, storyList, useStoryList } from './storyLists';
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

test.each<[string, (list: StoryList<ItemRecord>) => void, string]>([
  ['answers with the list', (list) => list.replace([item('Lamp'), item('Oar')]), 'Lamp,Oar'],
  ['answers with the record', (list) => list.keep(item('Lamp')), 'Oar,Lamp'],
  ['deletes a record', (list) => list.drop('Oar'), ''],
])('a save that %s loses nothing of what was being read', async (_, save, expected) => {
  await drawPage(<Items />);
  const [early, late] = [later<ItemRecord[]>(), later<ItemRecord[]>()];
  listProject.mockReturnValueOnce(early.promise).mockReturnValueOnce(late.promise);
  await act(async () => storyList('item', 'p').outdate());
  await act(async () => save(storyList('item', 'p')));
  await act(async () => early.answer([item('Oar'), item('Rope')]));
  expect(shown()).toBe(`${expected} fresh`.trim());
  await act(async () => late.answer([item('Lamp'), item('Rope')]));
  expect(shown()).toBe('Lamp,Rope fresh');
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
