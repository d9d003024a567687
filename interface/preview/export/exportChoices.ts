/** What can be chosen for each format of an export. */

import { isExtensionPluginEnabled } from '../../../shared/features/sections';
import { sanitizeExportFileName } from '../../../shared/publication/exportFileName';
import { EXPORT_FORMATS, exportFormats } from '../../../shared/publication/exportFormats';
import type { PreviewPreset } from '../../../shared/publication/presets';
import type { ContributorRecord, ExportFormat } from '../../../shared/records';

export const getExportFormats = (enabledPluginIds: readonly string[]) =>
  exportFormats
    .map((value) => ({ value, ...EXPORT_FORMATS[value] }))
    .filter(({ pluginId }) => !pluginId || isExtensionPluginEnabled(pluginId, enabledPluginIds));

/** The texts over the presets; a Word or Markdown file has nothing to set. */
const PRESET_LABELS: Partial<Record<ExportFormat, string>> = {
  html: 'printAppearance',
  pdf: 'trimSize',
  epub: 'readingDefaults',
};

export const getExportCapabilities = (format: ExportFormat, isCustomTitlePage: boolean) => ({
  presetLabel: PRESET_LABELS[format],
  hasDesign: format === 'html' || format === 'pdf',
  /** Some formats export the author's own title page as it was written, name and all. */
  hasAuthor: !isCustomTitlePage || (format !== 'markdown' && format !== 'pdf'),
});

/** Screens are for ePUB alone: everything else is set for paper. */
export const getExportPresets = <Preset extends Pick<PreviewPreset, 'exportCategory'>>(
  format: ExportFormat,
  presets: readonly Preset[],
): Preset[] => presets.filter(({ exportCategory }) => format === 'epub' || exportCategory === 'print');

export const getDefaultExportFileName = (title: string, format: ExportFormat): string =>
  `${sanitizeExportFileName(title)}.${EXPORT_FORMATS[format].extension}`;

/** Those of the book's contributors whose names stand on its cover. */
export const getLinkedExportAuthors = (
  contributors: readonly ContributorRecord[],
  linkedIds: readonly string[],
): ContributorRecord[] =>
  contributors.filter(
    ({ id, role }) => linkedIds.includes(id) && (role === 'author' || role === 'co_author'),
  );

/** One author needs no typing; of several, the author says the order. */
export const prefillExportAuthor = (linked: readonly { name: string }[]): string =>
  (linked.length === 1 && linked[0]?.name) || '';
