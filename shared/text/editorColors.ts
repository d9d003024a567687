/** The colours for text and highlights, in the order of the colour menu. */
export const editorColorOptions = [
  { id: 'lavender', swatch: '#a78bfa', exportText: '#5b21b6', exportHighlight: '#f1e9ff' },
  { id: 'sage', swatch: '#4ade80', exportText: '#166534', exportHighlight: '#e8f5e9' },
  { id: 'amber', swatch: '#d4a63a', exportText: '#92400e', exportHighlight: '#fff7d6' },
  { id: 'rose', swatch: '#fb7185', exportText: '#be123c', exportHighlight: '#ffe8ee' },
  { id: 'sky', swatch: '#22d3ee', exportText: '#0e7490', exportHighlight: '#e4f6ff' },
  { id: 'slate', swatch: '#94a3b8', exportText: '#334155', exportHighlight: '#eef1f4' },
] as const;

type EditorColorOption = (typeof editorColorOptions)[number];
export type EditorColorId = EditorColorOption['id'];

export const isEditorColorId = (value: unknown): value is EditorColorId =>
  editorColorOptions.some((option) => option.id === value);

export const getEditorColorOption = (id: string): EditorColorOption =>
  editorColorOptions.find((option) => option.id === id) ?? editorColorOptions[0];

/** CSS for the colours in exported documents, in shades that are readable on white paper. */
export const buildEditorColorExportCss = (): string =>
  editorColorOptions
    .map(
      ({ id, exportText, exportHighlight }) =>
        `.editor-text-color--${id}{color:${exportText};}` +
        `.editor-highlight--${id}{background-color:${exportHighlight};border-radius:0.15em;` +
        'box-decoration-break:clone;-webkit-box-decoration-break:clone;}',
    )
    .join('');
