/*
 * Finds the translated word for the kind of record behind a menu entry. The entity type is looked
 * up first, then the document type, and the general document label serves whatever neither table
 * knows.
 */
import type { DocumentType, LinkEntityType } from '../../../shared/records';
import type { StoryEntityMentionItem } from '../../../shared/storybible/mentionItems';
import type { Translator } from '../../i18n';

const MENU = 'editor.entityPicker.mentionMenu';

const ENTITY_LABELS: Partial<Record<LinkEntityType, string>> = {
  organization: 'book.quickView.organization',
  secret: 'book.quickView.secret',
  item: 'items.singular',
  character: `${MENU}.character`,
  location: `${MENU}.location`,
  timeline_event: `${MENU}.event`,
};

/**
 * Reached through the entity type `document`, which `ENTITY_LABELS` leaves out on purpose of this
 * lookup.
 */
const DOCUMENT_LABELS: Partial<Record<DocumentType, string>> = {
  article: `${MENU}.blogPost`,
  manuscript: 'manuscriptKinds.book',
  note: `${MENU}.note`,
  chapter: `${MENU}.chapter`,
};

/** What kind of record an entry of the menu stands for. */
export function getMentionTypeLabel(
  { entityType, documentType, manuscriptKind }: StoryEntityMentionItem,
  t: Translator,
): string {
  // A newsletter is a manuscript too, so it must be recognised before the table, which would call
  // it a book.
  const isNewsletter = documentType === 'manuscript' && manuscriptKind === 'newsletter';
  const documentLabel = isNewsletter ? `${MENU}.newsletter` : documentType && DOCUMENT_LABELS[documentType];
  return t(ENTITY_LABELS[entityType] ?? documentLabel ?? `${MENU}.document`);
}
