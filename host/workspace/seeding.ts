import { randomUUID } from 'node:crypto';
import { DEFAULT_AI_PROVIDER } from '../../shared/ai/aiProvider';
import { getDefaultEnabledPluginIds } from '../../shared/features/rules';
import { isPluginsConfigured, writePluginRow } from '../database/features';
import { getWorkspaceSetting, writeWorkspaceSetting } from '../database/settings';
import type { WorkspaceDatabase } from '../database/workspaceDatabase';

/** Inserts the default rows into tables that are empty. Runs at every opening. */
export function seedDefaultWorkspace(ws: WorkspaceDatabase): void {
  const isEmpty = (table: string) => ws.database.number(`SELECT count(*) FROM ${table}`) === 0;
  if (isEmpty('projects') && getWorkspaceSetting(ws, 'professional_demo_v1') !== 'skipped')
    writeWorkspaceSetting(ws, 'professional_demo_v1', 'skipped');
  if (isEmpty('ai_providers')) insertDefaultProvider(ws);
  if (isEmpty('enabled_plugins') && !isPluginsConfigured(ws)) {
    for (const id of getDefaultEnabledPluginIds()) writePluginRow(ws, id, true);
  }
}

const insertDefaultProvider = (ws: WorkspaceDatabase): void =>
  ws.database.run(
    `INSERT INTO ai_providers
       (id, name, provider_type, base_url, model, api_key_ref, is_default, created_at, updated_at)
     VALUES (:id, :name, :type, :url, :model, NULL, 1, :now, :now)`,
    {
      ':id': randomUUID(),
      ':name': DEFAULT_AI_PROVIDER.name,
      ':type': DEFAULT_AI_PROVIDER.providerType,
      ':url': DEFAULT_AI_PROVIDER.baseUrl,
      ':model': DEFAULT_AI_PROVIDER.model,
      ':now': new Date().toISOString(),
    },
  );
