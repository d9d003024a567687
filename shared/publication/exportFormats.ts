interface ExportFormatDefinition {
  label: string;
  /** The kind of file, as the system's dialogs and messages call it. */
  name: string;
  extension: string;
  /** The extension in Plugins that must be enabled for it. */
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
