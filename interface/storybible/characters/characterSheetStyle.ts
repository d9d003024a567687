import { buildEditorColorExportCss } from '../../../shared/text/editorColors';

const SCREEN = `
* { box-sizing: border-box; }
body { max-width: 760px; margin: 2.5rem auto; padding: 0 1.5rem; color: #20242b; background: white; font-family: Georgia, serif; line-height: 1.65; overflow-wrap: anywhere; }
header { padding-bottom: 1.5rem; border-bottom: 2px solid #374151; }
h1 { margin: 0 0 0.5rem; font-size: 2.25rem; line-height: 1.2; }
h2 { margin: 0 0 1rem; padding-bottom: 0.35rem; border-bottom: 1px solid #d1d5db; font-family: system-ui, sans-serif; font-size: 0.9rem; letter-spacing: 0.06em; text-transform: uppercase; }
h3 { margin: 0 0 0.35rem; font-size: 1.1rem; }
p { margin: 0 0 0.85rem; orphans: 3; widows: 3; }
.meta, .metadata, dt { color: #526071; font-family: system-ui, sans-serif; font-size: 0.85rem; }
.meta { margin: 0 0 0.35rem; }
.metadata { display: flex; flex-wrap: wrap; align-items: center; gap: 0.4rem; margin-top: 0.6rem; }
.chip { padding: 0.05rem 0.5rem; border: 1px solid #d1d5db; border-radius: 4px; background: #f9fafb; }
.sheet-section { margin-top: 2rem; }
.field { margin-bottom: 1.5rem; }
dl { display: grid; grid-template-columns: repeat(auto-fit, minmax(min(100%, 14rem), 1fr)); gap: 0.75rem 1.5rem; margin: 0 0 1.5rem; }
dt { font-weight: 600; }
dd { margin: 0; }
dd p { margin: 0; }
blockquote { margin: 0 0 0.85rem; padding-left: 1rem; border-left: 2px solid #9ca3af; }
a { color: #1d4ed8; }
pre { white-space: pre-wrap; }
`;

const PRINT = `
@page { margin: 18mm; }
@media print {
  body { max-width: none; margin: 0; padding: 0; color: black; background: white; font-size: 11pt; }
  h1, h2, h3, dt { break-after: avoid; }
  .field, dl > div { break-inside: avoid; }
  .sheet-section { margin-top: 1.5rem; }
  .chip, [class*="editor-highlight"] { background: none; }
  a { color: inherit; }
}
`;

export const characterSheetStyle = SCREEN + buildEditorColorExportCss() + PRINT;
