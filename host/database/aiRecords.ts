import { randomUUID } from 'node:crypto';
import { normalizeAIMemoryContent } from '../../shared/ai/memoryRules';
import type {
  AIProviderRecord,
  StoryMemoryCategory,
  StoryMemoryRecord,
  StyleProfileRecord,
} from '../../shared/records';
import { parseAIMemoryCategory } from '../../shared/records/enumerations';
import { getDocumentByIdOrNull } from './documents/read';
import { mapAIMemory, mapAIProvider, mapStyleProfile } from './rows/mappers';
import type { WorkspaceDatabase } from './workspaceDatabase';

export function findDefaultAIProvider(ws: WorkspaceDatabase): AIProviderRecord | null {
  const row = ws.database.first(
    'SELECT * FROM ai_providers WHERE is_default = 1 ORDER BY created_at LIMIT 1',
  );
  return row && mapAIProvider(row);
}

function getDefaultAIProvider(ws: WorkspaceDatabase): AIProviderRecord {
  const provider = findDefaultAIProvider(ws);
  if (!provider) throw new Error('No default AI provider exists.');
  return provider;
}

export function getLatestStyleProfile(ws: WorkspaceDatabase, projectId: string): StyleProfileRecord | null {
  const row = ws.database.first(
    'SELECT * FROM style_profiles WHERE project_id = :projectId ORDER BY rowid DESC LIMIT 1',
    { ':projectId': projectId },
  );
  return row && mapStyleProfile(row);
}

function getStyleProfileById(ws: WorkspaceDatabase, id: string): StyleProfileRecord {
  const row = ws.database.first('SELECT * FROM style_profiles WHERE id = :id', { ':id': id });
  if (!row) throw new Error(`Style profile not found: ${id}`);
  return mapStyleProfile(row);
}

function getAIMemoryById(ws: WorkspaceDatabase, id: string): StoryMemoryRecord {
  const row = ws.database.first('SELECT * FROM ai_memories WHERE id = :id', { ':id': id });
  if (!row) throw new Error(`AI memory not found: ${id}`);
  return mapAIMemory(row);
}

interface Book {
  projectId: string;
  manuscriptId: string;
}

/** What the author asked the assistant to remember about a book, newest first. */
const getAIMemories = (ws: WorkspaceDatabase, { projectId, manuscriptId }: Book): StoryMemoryRecord[] =>
  ws.database
    .rows(
      `SELECT * FROM ai_memories WHERE project_id = :projectId AND manuscript_id = :manuscriptId
       ORDER BY datetime(updated_at) DESC, datetime(created_at) DESC`,
      { ':projectId': projectId, ':manuscriptId': manuscriptId },
    )
    .map(mapAIMemory);

/** If the book already has an entry with this text in this category, returns that one. */
async function createAIMemory(
  ws: WorkspaceDatabase,
  input: Book & { category: StoryMemoryCategory; content: string },
): Promise<StoryMemoryRecord> {
  const content = normalizeAIMemoryContent(input.content);
  if (!content) throw new Error('Memory content is required.');
  const book = getDocumentByIdOrNull(ws, input.manuscriptId);
  if (book?.type !== 'manuscript' || book.projectId !== input.projectId)
    throw new Error('A valid book is required to save Story Memory.');
  const entry = {
    ':projectId': book.projectId,
    ':manuscriptId': book.id,
    ':category': parseAIMemoryCategory(input.category),
    ':content': content,
  };
  const known = ws.database.first(
    `SELECT * FROM ai_memories WHERE project_id = :projectId AND manuscript_id = :manuscriptId
     AND category = :category AND lower(content) = lower(:content)`,
    entry,
  );
  if (known) return mapAIMemory(known);
  const id = randomUUID();
  ws.database.run(
    `INSERT INTO ai_memories (id, project_id, manuscript_id, category, content, created_at, updated_at)
     VALUES (:id, :projectId, :manuscriptId, :category, :content, :now, :now)`,
    { ...entry, ':id': id, ':now': new Date().toISOString() },
  );
  await ws.persist();
  return getAIMemoryById(ws, id);
}

async function deleteAIMemory(ws: WorkspaceDatabase, { memoryId }: { memoryId: string }): Promise<void> {
  ws.database.run('DELETE FROM ai_memories WHERE id = :id', { ':id': memoryId });
  await ws.persist();
}

export const aiRecordOperations = {
  coordinated: { createAIMemory, deleteAIMemory },
  direct: {
    getDefaultAIProvider,
    getLatestStyleProfile,
    getStyleProfileById,
    getAIMemories,
    getAIMemoryById,
  },
};
