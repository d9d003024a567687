import type { WorkspaceDatabase } from './workspaceDatabase';

/** Reads a setting of the workspace. One that is empty counts as not set. */
export function getWorkspaceSetting(ws: WorkspaceDatabase, key: string): string | null {
  const row = ws.database.first('SELECT value FROM workspace_settings WHERE key = :key', { ':key': key });
  return row && String(row.value) !== '' ? String(row.value) : null;
}

export function writeWorkspaceSetting(ws: WorkspaceDatabase, key: string, value: string): void {
  ws.database.run(
    `INSERT INTO workspace_settings (key, value, updated_at) VALUES (:key, :value, :now)
     ON CONFLICT (key) DO UPDATE SET value = excluded.value, updated_at = excluded.updated_at`,
    { ':key': key, ':value': value, ':now': new Date().toISOString() },
  );
}

async function setWorkspaceSetting(ws: WorkspaceDatabase, key: string, value: string): Promise<void> {
  writeWorkspaceSetting(ws, key, value);
  await ws.persist();
}

export const settingsOperations = {
  coordinated: { setWorkspaceSetting },
  direct: { getWorkspaceSetting },
};
