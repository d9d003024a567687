/** A scene break is a paragraph with one of these texts. Line separators are another thing: horizontal rules. */
const SCENE_BREAK_TEXTS = {
  strike: '─'.repeat(10),
  asterisk: '* * *',
  tilde: '~ ~ ~',
  dots: '· · ·',
};

export type SceneBreakStyle = keyof typeof SCENE_BREAK_TEXTS;
export type LineSeparatorStyle = (typeof lineSeparatorStyles)[number];

export const sceneBreakStyles = Object.keys(SCENE_BREAK_TEXTS) as SceneBreakStyle[];
export const lineSeparatorStyles = ['line', 'dotted', 'thick'] as const;

export const isEditorSceneBreakStyle = (value: unknown): value is SceneBreakStyle =>
  (sceneBreakStyles as unknown[]).includes(value);

const isEditorLineSeparatorStyle = (value: unknown): value is LineSeparatorStyle =>
  (lineSeparatorStyles as readonly unknown[]).includes(value);

export const parseEditorLineSeparatorStyle = (value: unknown): LineSeparatorStyle =>
  isEditorLineSeparatorStyle(value) ? value : 'line';

export const getEditorSceneBreakText = (style: unknown): string =>
  SCENE_BREAK_TEXTS[isEditorSceneBreakStyle(style) ? style : 'strike'];

export const getEditorSceneBreakClassName = (style: SceneBreakStyle): string =>
  `editor-scene-break editor-scene-break--${style}${style === 'strike' ? ' editor-separator-strike' : ''}`;

interface StoredParagraph {
  className?: string | null;
  dataSceneBreak?: string | null;
  dataSceneBreakStyle?: string | null;
  text?: string | null;
}

/** Also recognizes the scene breaks of older or imported documents, by their class or only by their text. */
export function resolveEditorSceneBreakStyle(paragraph: StoredParagraph): SceneBreakStyle | null {
  if (isEditorSceneBreakStyle(paragraph.dataSceneBreakStyle)) return paragraph.dataSceneBreakStyle;
  const classes = paragraph.className?.split(/\s+/) ?? [];
  if (classes.includes('editor-separator-strike')) return 'strike';
  const text = paragraph.text?.trim();
  return (
    sceneBreakStyles.find((style) => classes.includes(`editor-scene-break--${style}`)) ??
    sceneBreakStyles.find((style) => text === SCENE_BREAK_TEXTS[style]) ??
    null
  );
}

export const isEditorSceneBreakLike = (paragraph: StoredParagraph): boolean =>
  paragraph.dataSceneBreak === 'true' || resolveEditorSceneBreakStyle(paragraph) !== null;
