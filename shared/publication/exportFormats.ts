interface ExportFormatDefinition {
  label: string;
  /** The name of the file type in dialogs and messages. */
  name: string;
  extension: string;
  /** The plugin that must be enabled for the format, or null if none is needed. */
  pluginId: string | null;
}

/** The formats that a book can be exported to, in the order in which they are offered. */
export const EXPORT_FORMATS = {
  docx: { label: 'Word (.docx)', name: 'Word document', extension: 'docx', pluginId: null },
  markdown: { label: 'Markdown (.md)', name: 'Markdown', extension: 'md', pluginId: null },
  html: { label: 'HTML', name: 'HTML', extension: 'html', pluginId: 'export-html' },
  pdf: { label: 'PDF', name: 'PDF', extension: 'pdf', pluginId: 'export-pdf' },
  epub: { label: 'ePUB', name: 'ePUB', extension: 'epub', pluginId: 'export-epub' },
} satisfies Record<string, ExportFormatDefinition>;

export type ExportFormat = keyof typeof EXPORT_FORMATS;

export const exportFormats = Object.keys(EXPORT_FORMATS) as ExportFormat[];
