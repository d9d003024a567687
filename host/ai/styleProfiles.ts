/*
 * Makes a style profile of a project's texts and keeps it in the workspace database. The request
 * passes through the project check, the choice of documents and the analysis before anything is
 * written, so a refused request leaves no row. The new row is then persisted and read back, and
 * the caller gets the mapped row rather than the values that were inserted. Each call adds a
 * profile and leaves the earlier ones in place.
 */
import { randomUUID } from 'node:crypto';
import type { DocumentRecord, StyleProfileRecord } from '../../shared/records';
import { htmlToText } from '../../shared/text/htmlToText';
import { getDocuments } from '../database/documents/read';
import { mapStyleProfile } from '../database/rows/mappers';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';
import { analyzeDocuments } from './styleAnalysis';

interface StyleAnalysisInput {
  projectId: string;
  /** If omitted, all texts of the project are analyzed, notes and research included. */
  documentIds?: string[];
}

function selectStyleAnalysisDocuments(
  documents: readonly DocumentRecord[],
  { documentIds }: Pick<StyleAnalysisInput, 'documentIds'>,
): DocumentRecord[] {
  // Only a missing list selects by itself. An empty list goes on to the code below and gives a
  // profile of no documents. Texts that are blank once their markup is removed are skipped here,
  // but not when they are named.
  if (!documentIds)
    return documents.filter(({ type, content }) => type !== 'manuscript' && htmlToText(content) !== '');
  const known = new Map(documents.map((document) => [document.id, document]));
  // The Set drops repeated ids and keeps the order of the request, which is also the order of the
  // stored source ids. One unknown id refuses the whole request.
  return [...new Set(documentIds)].map((id) => {
    const document = known.get(id);
    if (!document) throw new Error('A selected analysis document is no longer available.');
    return document;
  });
}

/** Analyzes the author's prose and stores the result. The newest profile is the one that the project uses. */
async function analyzeStyle(
  ws: WorkspaceDatabase,
  input: StyleAnalysisInput,
): Promise<{ styleProfile: StyleProfileRecord }> {
  const { projectId } = input;
  // Checked here, because the database stops enforcing foreign keys at the first save.
  if (!ws.database.first('SELECT id FROM projects WHERE id = :id', { ':id': projectId }))
    throw new Error('Project not found.');
  const documents = selectStyleAnalysisDocuments(getDocuments(ws, projectId), input);
  const analysis = analyzeDocuments(documents);
  // One moment serves the name and both timestamps. The name shows the local date, the timestamps
  // are in UTC.
  const [id, now] = [randomUUID(), new Date()];
  ws.database.run(
    `INSERT INTO style_profiles (id, project_id, name, source_document_ids, summary, word_count, sentence_count,
       paragraph_count, average_sentence_length, average_paragraph_length, common_words, common_phrases,
       overused_words, tone, created_at, updated_at)
     VALUES (:id, :projectId, :name, :sources, :summary, :words, :sentences, :paragraphs, :sentenceLength,
       :paragraphLength, :commonWords, :commonPhrases, :overusedWords, :tone, :now, :now)`,
    {
      ':id': id,
      ':projectId': projectId,
      ':name': `Style Profile ${now.toLocaleDateString('en-US')}`,
      ':sources': JSON.stringify(documents.map((document) => document.id)),
      ':summary': analysis.summary,
      ':words': analysis.wordCount,
      ':sentences': analysis.sentenceCount,
      ':paragraphs': analysis.paragraphCount,
      ':sentenceLength': analysis.averageSentenceLength,
      ':paragraphLength': analysis.averageParagraphLength,
      ':commonWords': JSON.stringify(analysis.commonWords),
      ':commonPhrases': JSON.stringify(analysis.commonPhrases),
      ':overusedWords': JSON.stringify(analysis.overusedWords),
      ':tone': analysis.tone,
      ':now': now.toISOString(),
    },
  );
  // Awaited before the answer, so a caller who receives the profile knows that saving didn't fail.
  await ws.persist();
  const row = ws.database.first('SELECT * FROM style_profiles WHERE id = :id', { ':id': id });
  if (!row) throw new Error(`Style profile not found: ${id}`);
  return { styleProfile: mapStyleProfile(row) };
}

export const styleOperations = { coordinated: { analyzeStyle }, direct: {} };
