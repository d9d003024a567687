/*
 * Puts mentions of characters and places, and then comments, into the HTML of one chapter that is
 * already stored. All changes are made to one string, which is saved once at the end. Names and
 * passages are found by their exact text, so this depends on the wording in `openingChapters.ts`
 * and on the names in the story bible.
 */
import type { LorewickDatabase } from '../../host/workspace/lorewickDatabase';

/** Comments on passages of the chapter "The Bell Under the Water". */
const COMMENTS: [passage: string, comment: string][] = [
  [
    'a grey spine of stones running from the ferry steps to nowhere that was still there',
    'Keep. But does the road reach the steps at neap tide? Check against the tide book.',
  ],
  ['he was fourteen', 'Tam turns fifteen in “A Lamp for Anneth Pell”. Either the birthday moves or he does.'],
  [
    'Went.',
    'This is the line the whole part hangs on. Nothing after it until the next break, not even the lamp.',
  ],
];

/** Adds mentions and comments to one chapter, in the HTML that the editor writes. */
export async function addMarks(ws: LorewickDatabase, projectId: string, bookId: string): Promise<void> {
  // The title is the only link to the chapter. If it is renamed there, nothing is marked and no
  // error is raised.
  const chapter = ws.getDocuments(projectId).find(({ title }) => title === 'The Bell Under the Water');
  if (!chapter) return;
  let { content } = chapter;
  // Only entities of this book are used. `replace` with a string changes just the first
  // occurrence, so each name is linked once, and a name that isn't in the chapter changes nothing.
  const mention = (type: string, entities: { id: string; name: string; manuscriptId: string | null }[]) => {
    for (const { id, name } of entities.filter(({ manuscriptId }) => manuscriptId === bookId))
      content = content.replace(
        name,
        `<span data-entity-mention="true" data-entity-type="${type}" data-entity-id="${id}" data-label="${name}">${name}</span>`,
      );
  };
  mention('character', ws.getCharacters(projectId));
  mention('location', ws.getLocations(projectId));
  // The comments come after the mentions, so a passage must not contain a name that was linked
  // above: the new span would split it, and it would no longer be found.
  for (const [excerpt, body] of COMMENTS) {
    // The comment is stored first, because its id goes into the span that marks the passage.
    const { id } = await ws.createDocumentComment({ projectId, documentId: chapter.id, body, excerpt });
    content = content.replace(
      excerpt,
      `<span commentid="${id}" data-comment-id="${id}" class="editor-comment">${excerpt}</span>`,
    );
  }
  // The old word count still holds, as the spans add attributes but no visible words.
  await ws.saveDocument({ id: chapter.id, content, wordCount: chapter.wordCount });
}
