import { DEFAULT_AI_PROVIDER } from '../../../shared/ai/aiProvider';
import { parseArticleKind, parseManuscriptKind } from '../../../shared/books/manuscriptKinds';
import type {
  ActivityRecord,
  AIProviderRecord,
  CharacterRecord,
  ContributorRecord,
  DocumentCommentRecord,
  DocumentRecord,
  DocumentRevisionRecord,
  ItemRecord,
  LinkRecord,
  LocationRecord,
  MediaAssetRecord,
  OrganizationRecord,
  ProjectRecord,
  SecretRecord,
  StoryMemoryRecord,
  StyleProfileRecord,
  TimelineEventRecord,
} from '../../../shared/records';
import {
  asActivityKind,
  asCharacterRole,
  asCharacterStoryStatus,
  asDocumentStatus,
  asDocumentType,
  asLinkRelation,
  asLocationPlaceStatus,
  asLocationType,
  asParagraphStyle,
  asProjectType,
  asPublicationTarget,
  asSceneType,
  asSectionKind,
  isLinkEntityType,
  normalizeContributorEntityKind,
  normalizeContributorRole,
  parseAIMemoryCategory,
  parseManuscriptStatus,
  parseNoteColorId,
} from '../../../shared/records/enumerations';
import { CHARACTER_TEXTS, LOCATION_TEXTS } from '../../../shared/storybible/recordFields';
import type { Row } from '../engine';
import {
  asFlag,
  asNumber,
  asString,
  nullableNumber,
  nullableString,
  parseAuthorSocialLinks,
  parseJsonRecord,
  parseJsonStringArray,
  parseStringArray,
  textReader,
} from './readers';

/* Functions that convert database rows to records. */

export const mapProject = (row: Row): ProjectRecord => ({
  id: asString(row.id),
  name: asString(row.name),
  description: nullableString(row.description),
  projectType: asProjectType(row.project_type),
  createdAt: asString(row.created_at),
  updatedAt: asString(row.updated_at),
});

export const mapDocument = (row: Row): DocumentRecord => ({
  id: asString(row.id),
  projectId: asString(row.project_id),
  parentId: nullableString(row.parent_id),
  type: asDocumentType(row.type),
  title: asString(row.title),
  content: asString(row.content),
  status: asDocumentStatus(row.status),
  sceneType: asSceneType(row.scene_type),
  sourceType: nullableString(row.source_type),
  sourcePath: nullableString(row.source_path),
  sourceUrl: nullableString(row.source_url),
  wordCount: asNumber(row.word_count),
  wordGoal: nullableNumber(row.word_goal),
  sortOrder: asNumber(row.sort_order),
  sectionKind: asSectionKind(row.section_kind),
  coverImagePath: nullableString(row.cover_image_path),
  paragraphStyle: asParagraphStyle(row.paragraph_style),
  noteColorId: parseNoteColorId(row.note_color),
  tags: nullableString(row.tags),
  manuscriptKind: parseManuscriptKind(row.manuscript_kind),
  manuscriptStatus: parseManuscriptStatus(row.manuscript_status),
  subtitle: nullableString(row.subtitle),
  publicationTarget: asPublicationTarget(row.publication_target),
  articleKind: parseArticleKind(row.article_kind),
  layoutSettings: nullableString(row.layout_settings),
  createdAt: asString(row.created_at),
  updatedAt: asString(row.updated_at),
});

const characterTexts = textReader(CHARACTER_TEXTS);
const locationTexts = textReader(LOCATION_TEXTS);

export const mapCharacter = (row: Row): CharacterRecord => ({
  id: asString(row.id),
  projectId: asString(row.project_id),
  manuscriptId: nullableString(row.manuscript_id),
  name: asString(row.name),
  ...characterTexts(row),
  role: asCharacterRole(row.role),
  color: asString(row.color),
  portraitMediaId: nullableString(row.portrait_media_id),
  storyStatus: asCharacterStoryStatus(row.story_status),
  firstAppearanceDocId: nullableString(row.first_appearance_doc_id),
  lastAppearanceDocId: nullableString(row.last_appearance_doc_id),
  homeLocationId: nullableString(row.home_location_id),
  customFields: parseJsonRecord(row.custom_fields),
  createdAt: asString(row.created_at),
  updatedAt: asString(row.updated_at),
});

export const mapLocation = (row: Row): LocationRecord => ({
  id: asString(row.id),
  projectId: asString(row.project_id),
  manuscriptId: nullableString(row.manuscript_id),
  name: asString(row.name),
  ...locationTexts(row),
  locationType: asLocationType(row.location_type),
  parentLocationId: nullableString(row.parent_location_id),
  color: asString(row.color),
  imageMediaId: nullableString(row.image_media_id),
  placeStatus: asLocationPlaceStatus(row.place_status),
  timelineEventIds: parseJsonStringArray(row.timeline_event_ids),
  customFields: parseJsonRecord(row.custom_fields),
  createdAt: asString(row.created_at),
  updatedAt: asString(row.updated_at),
});

export const mapTimelineEvent = (row: Row): TimelineEventRecord => ({
  imageMediaId: nullableString(row.image_media_id),
  id: asString(row.id),
  projectId: asString(row.project_id),
  manuscriptId: nullableString(row.manuscript_id),
  title: asString(row.title),
  description: asString(row.description),
  eventDate: asString(row.event_date),
  era: asString(row.era),
  importance: asString(row.importance),
  cause: asString(row.cause),
  outcome: asString(row.outcome),
  publicVersion: asString(row.public_version),
  trueVersion: asString(row.true_version),
  tags: asString(row.tags),
  color: asString(row.color),
  primaryLocationId: nullableString(row.primary_location_id),
  eventType: asString(row.event_type),
  sortOrder: asNumber(row.sort_order),
  createdAt: asString(row.created_at),
  updatedAt: asString(row.updated_at),
});

export const mapSecret = (row: Row): SecretRecord => ({
  id: asString(row.id),
  projectId: asString(row.project_id),
  manuscriptId: nullableString(row.manuscript_id),
  title: asString(row.title),
  description: asString(row.description),
  revealPoint: asString(row.reveal_point),
  knownBy: asString(row.known_by),
  hiddenFrom: asString(row.hidden_from),
  customFields: parseJsonRecord(row.custom_fields),
  createdAt: asString(row.created_at),
  updatedAt: asString(row.updated_at),
});

export const mapOrganization = (row: Row): OrganizationRecord => ({
  id: asString(row.id),
  projectId: asString(row.project_id),
  manuscriptId: nullableString(row.manuscript_id),
  name: asString(row.name),
  organizationType: asString(row.organization_type),
  purpose: asString(row.purpose),
  leader: asString(row.leader),
  members: asString(row.members),
  resources: asString(row.resources),
  customFields: parseJsonRecord(row.custom_fields),
  createdAt: asString(row.created_at),
  updatedAt: asString(row.updated_at),
});

export const mapItem = (row: Row): ItemRecord => {
  const details = parseJsonRecord(row.custom_fields);
  return {
    imageMediaId: nullableString(row.image_media_id),
    id: asString(row.id),
    projectId: asString(row.project_id),
    manuscriptId: nullableString(row.manuscript_id),
    name: asString(row.name),
    aliases: asString(row.aliases),
    category: asString(row.category),
    description: asString(row.description),
    tags: asString(row.tags),
    appearance: asString(details.appearance),
    history: asString(details.history),
    significance: asString(details.significance),
    status: asString(details.status),
    notes: asString(details.notes),
    createdAt: asString(row.created_at),
    updatedAt: asString(row.updated_at),
  };
};

export const mapAuthor = (row: Row): ContributorRecord => ({
  id: asString(row.id),
  projectId: asString(row.project_id),
  name: asString(row.name),
  role: normalizeContributorRole(row.role),
  customRole: asString(row.custom_role),
  entityKind: normalizeContributorEntityKind(row.entity_kind),
  bio: asString(row.bio),
  website: nullableString(row.website),
  socialLinks: parseAuthorSocialLinks(row.social_links),
  portraitMediaId: nullableString(row.portrait_media_id),
  createdAt: asString(row.created_at),
  updatedAt: asString(row.updated_at),
});

/** Returns null if the link is from or to an unknown type of record. Lists leave such links out. */
export const mapLink = (row: Row): LinkRecord | null => {
  const { source_type: sourceType, target_type: targetType } = row;
  if (!isLinkEntityType(sourceType) || !isLinkEntityType(targetType)) return null;
  return {
    id: asString(row.id),
    projectId: asString(row.project_id),
    sourceType,
    sourceId: asString(row.source_id),
    targetType,
    targetId: asString(row.target_id),
    relation: asLinkRelation(row.relation),
    label: nullableString(row.label),
    createdAt: asString(row.created_at),
    updatedAt: asString(row.updated_at),
  };
};

export const mapActivity = (row: Row): ActivityRecord => ({
  id: asString(row.id),
  projectId: asString(row.project_id),
  kind: asActivityKind(row.kind),
  documentId: nullableString(row.document_id),
  documentTitle: asString(row.document_title),
  documentType: row.document_type ? asDocumentType(row.document_type) : null,
  parentId: nullableString(row.parent_id),
  wordCount: nullableNumber(row.word_count),
  restorePayload: nullableString(row.restore_payload),
  restoredAt: nullableString(row.restored_at),
  createdAt: asString(row.created_at),
});

export const mapDocumentComment = (row: Row): DocumentCommentRecord => ({
  id: asString(row.id),
  projectId: asString(row.project_id),
  documentId: asString(row.document_id),
  body: asString(row.body),
  excerpt: asString(row.excerpt),
  createdAt: asString(row.created_at),
  updatedAt: asString(row.updated_at),
});

export const mapDocumentRevision = (row: Row): DocumentRevisionRecord => ({
  id: asString(row.id),
  documentId: asString(row.document_id),
  title: asString(row.title),
  content: asString(row.content),
  wordCount: asNumber(row.word_count),
  createdAt: asString(row.created_at),
});

export const mapMediaAsset = (row: Row): MediaAssetRecord => ({
  id: asString(row.id),
  projectId: asString(row.project_id),
  title: asString(row.title),
  filePath: asString(row.file_path),
  mimeType: nullableString(row.mime_type),
  createdAt: asString(row.created_at),
  updatedAt: asString(row.updated_at),
});

export const mapStyleProfile = (row: Row): StyleProfileRecord => ({
  id: asString(row.id),
  projectId: asString(row.project_id),
  name: asString(row.name),
  sourceDocumentIds: parseStringArray(row.source_document_ids),
  summary: nullableString(row.summary),
  wordCount: asNumber(row.word_count),
  sentenceCount: asNumber(row.sentence_count),
  paragraphCount: asNumber(row.paragraph_count),
  averageSentenceLength: asNumber(row.average_sentence_length),
  averageParagraphLength: asNumber(row.average_paragraph_length),
  commonWords: parseStringArray(row.common_words),
  commonPhrases: parseStringArray(row.common_phrases),
  overusedWords: parseStringArray(row.overused_words),
  tone: nullableString(row.tone),
  createdAt: asString(row.created_at),
  updatedAt: asString(row.updated_at),
});

export const mapAIMemory = (row: Row): StoryMemoryRecord => ({
  id: asString(row.id),
  projectId: asString(row.project_id),
  manuscriptId: nullableString(row.manuscript_id),
  category: parseAIMemoryCategory(row.category),
  content: asString(row.content),
  createdAt: asString(row.created_at),
  updatedAt: asString(row.updated_at),
});

/**
 * Older versions stored an API key in the workspace. It isn't read, only its existence: if the workspace comes from
 * another computer, decrypting the key would fail, and the workspace wouldn't open.
 */
export const mapAIProvider = (row: Row): AIProviderRecord => ({
  id: asString(row.id),
  name: asString(row.name),
  providerType: row.provider_type === 'api' ? 'api' : 'local',
  baseUrl: asString(row.base_url) || DEFAULT_AI_PROVIDER.baseUrl,
  model: asString(row.model) || DEFAULT_AI_PROVIDER.model,
  apiKeyRef: null,
  hasApiKey: Boolean(row.api_key_ref),
  isDefault: asFlag(row.is_default),
  createdAt: asString(row.created_at),
  updatedAt: asString(row.updated_at),
});
