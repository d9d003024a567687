/** The options that the export dialog offers for each format. */

import { isExtensionPluginEnabled } from '../../../shared/features/sections';
import { sanitizeExportFileName } from '../../../shared/publication/exportFileName';
import { EXPORT_FORMATS, exportFormats } from '../../../shared/publication/exportFormats';
import type { PreviewPreset } from '../../../shared/publication/presets';
import type { ContributorRecord, ExportFormat } from '../../../shared/records';

export const getExportFormats = (enabledPluginIds: readonly string[]) =>
  exportFormats
    .map((value) => ({ value, ...EXPORT_FORMATS[value] }))
    .filter(({ pluginId }) => !pluginId || isExtensionPluginEnabled(pluginId, enabledPluginIds));

/** The text keys of the label over the presets. Word and Markdown files have no presets. */
const PRESET_LABELS: Partial<Record<ExportFormat, string>> = {
  html: 'printAppearance',
  pdf: 'trimSize',
  epub: 'readingDefaults',
};

export const getExportCapabilities = (format: ExportFormat, isCustomTitlePage: boolean) => ({
  presetLabel: PRESET_LABELS[format],
  hasDesign: format === 'html' || format === 'pdf',
  /** Whether the author's name can be entered. In Markdown and PDF, a custom title page replaces it. */
  hasAuthor: !isCustomTitlePage || (format !== 'markdown' && format !== 'pdf'),
});

/** Presets for screens are only offered for ePUB. */
export const getExportPresets = <Preset extends Pick<PreviewPreset, 'exportCategory'>>(
  format: ExportFormat,
  presets: readonly Preset[],
): Preset[] => presets.filter(({ exportCategory }) => format === 'epub' || exportCategory === 'print');

export const getDefaultExportFileName = (title: string, format: ExportFormat): string =>
  `${sanitizeExportFileName(title)}.${EXPORT_FORMATS[format].extension}`;

/** The book's authors and co-authors, without editors and other contributors. */
export const getLinkedExportAuthors = (
  contributors: readonly ContributorRecord[],
  linkedIds: readonly string[],
): ContributorRecord[] =>
  contributors.filter(
    ({ id, role }) => linkedIds.includes(id) && (role === 'author' || role === 'co_author'),
  );

/** The name of the book's only author. Empty for several authors, because their order has to be entered. */
export const prefillExportAuthor = (linked: readonly { name: string }[]): string =>
  (linked.length === 1 && linked[0]?.name) || '';
