import { AI_GENERATION_PLUGIN_IDS, getExtensionById } from '../../shared/features/tables';
import { EXPORT_FORMATS, type ExportFormat } from '../../shared/publication/exportFormats';
import { mergeWorkspaceAndAppPluginIds } from './pluginTools';

/** The part of the open workspace that tells which features are enabled. */
export interface WorkspaceFeatures {
  getEnabledPluginIds(): string[];
}

export const getEffectiveEnabledPluginIds = (database: WorkspaceFeatures): string[] =>
  mergeWorkspaceAndAppPluginIds(database.getEnabledPluginIds());

function requirePlugin(database: WorkspaceFeatures, id: string, label: string): void {
  if (!getEffectiveEnabledPluginIds(database).includes(id)) {
    throw new Error(`Enable ${label} in Plugins to use this feature.`);
  }
}

export const requireExtensionPlugin = (database: WorkspaceFeatures, id: string): void =>
  requirePlugin(database, id, getExtensionById(id)?.name ?? id);

export const requireStandalonePlugin = requirePlugin;

export function requireExportFormatEntitled(database: WorkspaceFeatures, format: string): void {
  if (!Object.hasOwn(EXPORT_FORMATS, format)) throw new Error('Unsupported export format.');
  const { pluginId } = EXPORT_FORMATS[format as ExportFormat];
  if (pluginId) requireExtensionPlugin(database, pluginId);
}

const hasAiGenerationPluginEnabled = (ids: readonly string[]): boolean =>
  AI_GENERATION_PLUGIN_IDS.some((id) => ids.includes(id));

export function requireAiGenerationPlugin(database: WorkspaceFeatures): void {
  if (!hasAiGenerationPluginEnabled(getEffectiveEnabledPluginIds(database))) {
    throw new Error('Enable Local AI or AI Manuscript Analysis in Plugins to use AI generation.');
  }
}
