import { normalizeArticlePublicationTarget } from '../../../shared/books/articleStatus';
import type {
  DocumentRecord,
  DocumentSaveInput,
  DocumentType,
  ParagraphStyle,
  PublicationTarget,
} from '../../../shared/records';
import { resolveParagraphStyle } from '../viewPreferences';

/** The fields of a document that its author edits around the text. */
export interface DocumentFields extends Pick<DocumentRecord, 'status' | 'sceneType'> {
  title: string;
  /** An article's subtitle, or the description of a chapter or scene. */
  subtitle: string;
  paragraphStyle: ParagraphStyle;
  sourceUrl: string;
  publicationTarget: PublicationTarget;
}

export interface EditorSaveSnapshot extends DocumentFields {
  content: string;
  wordCount: number;
}

const readFields = (record: DocumentRecord): DocumentFields => ({
  title: record.title,
  subtitle: record.subtitle ?? '',
  status: record.status,
  sceneType: record.sceneType,
  paragraphStyle: resolveParagraphStyle(record),
  sourceUrl: record.sourceUrl ?? '',
  publicationTarget: normalizeArticlePublicationTarget(record.publicationTarget),
});

export const readSnapshot = (record: DocumentRecord): EditorSaveSnapshot => ({
  ...readFields(record),
  content: record.content ?? '',
  wordCount: record.wordCount,
});

/** Ignores white space around title, subtitle and source, because it is not stored. */
export function editorSaveSnapshotsEqual(
  left: EditorSaveSnapshot,
  right: EditorSaveSnapshot | null,
): boolean {
  const trimmed = ({ title, subtitle, sourceUrl, ...others }: EditorSaveSnapshot) => ({
    ...others,
    title: title.trim(),
    subtitle: subtitle.trim(),
    sourceUrl: sourceUrl.trim(),
  });
  if (!right) return false;
  const other = trimmed(right);
  return Object.entries(trimmed(left)).every(([name, value]) => value === other[name as keyof typeof other]);
}

/** Clears the fields that this type of document doesn't have. Without `sourceUrl`, the host keeps the stored one. */
export function toSaveInput(
  id: string,
  type: DocumentType,
  { title, subtitle, sceneType, sourceUrl, publicationTarget, ...others }: EditorSaveSnapshot,
): DocumentSaveInput {
  const isArticle = type === 'article';
  return {
    id,
    ...others,
    title,
    subtitle: subtitle.trim() || null,
    sceneType: isArticle ? null : sceneType,
    publicationTarget: isArticle ? publicationTarget : null,
    ...(type === 'research' ? { sourceUrl: sourceUrl.trim() || null } : {}),
  };
}
