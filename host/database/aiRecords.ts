import type { AIProviderRecord, StoryMemoryRecord, StyleProfileRecord } from '../../shared/records';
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
    'SELECT * FROM style_profiles WHERE project_id = :projectId ORDER BY created_at DESC LIMIT 1',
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

async function deleteAIMemory(ws: WorkspaceDatabase, { memoryId }: { memoryId: string }): Promise<void> {
  ws.database.run('DELETE FROM ai_memories WHERE id = :id', { ':id': memoryId });
  await ws.persist();
}

export const aiRecordOperations = {
  coordinated: { deleteAIMemory },
  direct: { getDefaultAIProvider, getLatestStyleProfile, getStyleProfileById, getAIMemoryById },
};
