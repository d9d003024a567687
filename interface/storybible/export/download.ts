import { readStoryList } from '../../session/storyLists';
import { saveEverything } from '../../session/unsavedWork';
import { buildStoryBibleExportBundleV2, type StoryBibleExportBundle } from './storyBibleBundle';

function download(text: string, type: string, filename: string): void {
  const address = URL.createObjectURL(new Blob([text], { type }));
  const link = document.createElement('a');
  link.href = address;
  link.download = filename;
  link.click();
  URL.revokeObjectURL(address);
}

/** Downloads a file such as "story-bible-2026-03-05.json", with the day of the export in UTC. */
export const downloadStoryBible = (bundle: StoryBibleExportBundle): void =>
  download(
    JSON.stringify(bundle, null, 2),
    'application/json',
    `story-bible-${bundle.exportedAt.slice(0, 10)}.json`,
  );

/** Downloads a story's records, except items, with their links. */
export async function downloadWholeStory(projectId: string): Promise<void> {
  await saveEverything(); // a text that can't be saved is named in a message, and exported as last saved
  const { character, location, timeline_event, secret, organization, link } = readStoryList;
  const [characters, locations, timelineEvents, secrets, organizations, links] = await Promise.all([
    character(projectId),
    location(projectId),
    timeline_event(projectId),
    secret(projectId),
    organization(projectId),
    link(projectId),
  ]);
  downloadStoryBible(
    buildStoryBibleExportBundleV2({ characters, locations, timelineEvents, secrets, organizations, links }),
  );
}

export const downloadPrintableHtml = (html: string, filename: string): void =>
  download(html, 'text/html;charset=utf-8', filename);
