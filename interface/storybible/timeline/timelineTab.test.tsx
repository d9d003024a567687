// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import type { TimelineEventRecord, TimelineEventSaveInput } from '../../../shared/records';
import { forgetStoryLists } from '../../session/storyLists';
import { button, click, drawPage, enter, field } from '../../standIn/testPage';
import { TimelineTab } from './TimelineTab';

test('exports also what was typed last', async () => {
  const texts = { title: 'Fire', description: '', outcome: '' };
  let stored = { ...texts, id: 'fire', projectId: 'p', imageMediaId: null } as TimelineEventRecord;
  const save = async (input: TimelineEventSaveInput) => {
    stored = { ...stored, outcome: input.outcome ?? '' };
    return { event: stored, events: [stored] };
  };
  const none = { list: async () => [], listProject: async () => [] };
  const resolve = async () => ({ workspacePath: '/w', resolution: null });
  Object.assign(window, {
    lorewick: {
      ...{ characters: none, locations: none, secrets: none, organizations: none, links: none },
      timeline: { list: async () => [stored], save },
      entityRichText: { resolve },
    },
  });
  const createObjectURL = vi.fn((_: Blob) => '');
  Object.assign(URL, { createObjectURL, revokeObjectURL() {} });

  await drawPage(
    <TimelineTab
      {...{
        projectId: 'p',
        manuscriptId: null,
        documents: [],
        focusEntityId: null,
        entityLinksEnabled: false,
      }}
      onEntityFocusHandled={() => {}}
      onLinkNavigate={async () => {}}
      onOpenDocument={() => {}}
      onOpenGraph={() => {}}
    />,
  );
  await enter(field('Outcome'), 'The ferry is lost');
  await click(button('Export story bible'));
  await vi.waitFor(() => expect(createObjectURL).toHaveBeenCalled());
  const file = new FileReader();
  file.readAsText(createObjectURL.mock.lastCall?.[0] as Blob);
  await vi.waitFor(() => expect(file.result).toContain('The ferry is lost'));
});

test('says that there are no events yet only if no book has any', async () => {
  const stored: Partial<TimelineEventRecord>[] = [];
  const none = { list: async () => [], listProject: async () => [] };
  Object.assign(window, {
    lorewick: { timeline: { list: async () => [...stored] }, media: none, links: none },
  });
  const page = (
    <TimelineTab
      {...{ projectId: 'p', manuscriptId: 'salt', documents: [] }}
      {...{ focusEntityId: null, entityLinksEnabled: false }}
      onEntityFocusHandled={() => {}}
      onLinkNavigate={async () => {}}
      onOpenDocument={() => {}}
      onOpenGraph={() => {}}
    />
  );
  forgetStoryLists();
  await drawPage(page);
  expect(document.body.textContent).toContain('No events yet.');
  await drawPage(null);
  stored.push({ id: 'fire', projectId: 'p', title: 'Fire', manuscriptId: 'tide', imageMediaId: null });
  await drawPage(page);
  expect(document.body.textContent).toContain('No events match.');
});
