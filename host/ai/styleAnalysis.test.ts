/*
 * Checks the prose statistics first as a plain function on short HTML texts, then through a
 * workspace database, where the choice of documents and the stored profile matter. The length
 * cases sit on both sides of each limit at which the wording changes. The database test runs in
 * order on one project, since its count of stored profiles depends on the calls before it, and
 * ends by opening the workspace again.
 */
import { expect } from 'vitest';
import { openAgain, tamper, test } from '../database/testWorkspace';
import { analyzeDocuments } from './styleAnalysis';

const analyse = (...contents: string[]) => analyzeDocuments(contents.map((content) => ({ content })));
/** A sentence of `length` words, which is also a paragraph. */
const sentence = (length: number) => `${Array.from({ length }, (_, at) => `w${at}`).join(' ')}.`;

test('words, sentences, paragraphs and phrases are counted across documents', () => {
  const tide = '<p>The <b>t</b>ide turned. The tide &amp; the bell rang.</p><p>“Tide!” she cried.</p>';
  const bell = '<h2>Bell</h2><p>The bell of the tide.</p>';
  // The curly and the straight apostrophe give one word, "didn't", counted twice. A semicolon ends
  // a sentence only after a Greek letter, so "didn’t;" doesn't, and the three sentences end at
  // "didn't." and at each "νησί;".
  expect(analyse("<p>She didn’t; Sébastien didn't. Το νησί; Και το νησί;</p>")).toMatchObject({
    ...{ wordCount: 9, sentenceCount: 3 },
    commonWords: ["didn't", 'νησί', 'sébastien'],
  });
  // "Bell" has no closing mark, so it joins the sentence after it while still being a paragraph:
  // four of each.
  expect(analyse(tide, bell)).toMatchObject({
    ...{ wordCount: 17, sentenceCount: 4, paragraphCount: 4 },
    commonWords: ['tide', 'bell', 'cried', 'rang', 'turned'],
    commonPhrases: ['the tide', 'the bell'],
    overusedWords: ['tide', 'bell'],
  });
});

// "Darkness" and "rainbow" count as "dark" and "rain"; with "quiet" that makes the three hits that
// outrank short sentences.
test.each([
  ['no text', '', 'direct', 'short, brisk sentences and compact paragraphs.'],
  ['short sentences', sentence(11), 'direct', 'short, brisk sentences and compact paragraphs. Recurring'],
  ['twelve words', sentence(12), 'balanced', 'medium-length sentences and compact'],
  ['22 words', sentence(22), 'balanced', 'medium-length sentences and compact'],
  ['long sentences', sentence(23), 'expansive', 'longer, layered sentences and compact'],
  ['45 words to a paragraph', sentence(45), 'expansive', 'sentences and roomier paragraphs'],
  ['words within words', 'Darkness, quiet, a rainbow.', 'atmospheric', 'short'],
  ['Greek', 'Η παλίρροια γύρισε. Η καμπάνα χτύπησε.', 'direct', 'compact paragraphs.'],
])('the tone of %s', (_, text, tone, summary) => {
  const profile = analyse(text);
  expect(profile.tone).toBe(tone);
  expect(profile.summary).toContain(summary);
});

test('a profile is kept for the documents it was made from, and never for what is not there', async ({
  ws,
}) => {
  await tamper(
    ws,
    `INSERT INTO projects (id, name, created_at, updated_at) VALUES ('p', 'Salt', '', '');
     INSERT INTO documents (id, project_id, type, title, content, created_at, updated_at)
     VALUES ('book', 'p', 'manuscript', 'Salt', '<p>Blurb</p>', '1', '1'),
       ('one', 'p', 'chapter', 'One', '<p>The tide.</p>', '1', '1'),
       ('blank', 'p', 'chapter', 'Two', '<p>&nbsp;</p>', '2', '1'),
       ('note', 'p', 'note', 'Idea', '<p>A bell.</p>', '1', '1')`,
  );
  // An empty list is truthy and is passed on as an empty selection; only an omitted list means the
  // whole project.
  const sources = async (documentIds?: string[]) =>
    (await ws.analyzeStyle({ projectId: 'p', ...(documentIds && { documentIds }) })).styleProfile
      .sourceDocumentIds;
  expect(await sources()).toEqual(['one', 'note']);
  expect(await sources([])).toEqual([]);
  // Named documents are taken even when blank, and a repeated id counts once, at its first place.
  expect(await sources(['note', 'blank', 'note'])).toEqual(['note', 'blank']);
  await expect(sources(['one', 'gone'])).rejects.toThrow(
    'A selected analysis document is no longer available.',
  );
  await expect(ws.analyzeStyle({ projectId: 'gone', documentIds: [] })).rejects.toThrow('Project not found.');
  // Three calls succeeded; the two refused ones stored nothing.
  expect(ws.database.number('SELECT count(*) FROM style_profiles')).toBe(3);

  const { styleProfile } = await ws.analyzeStyle({ projectId: 'p', documentIds: ['one'] });
  expect(styleProfile).toMatchObject({ projectId: 'p', wordCount: 2, commonWords: ['tide'], tone: 'direct' });
  expect(styleProfile.name).toMatch(/^Style Profile \d+\/\d+\/\d{4}$/);
  expect((await openAgain(ws)).getStyleProfileById(styleProfile.id)).toEqual(styleProfile);
});
