/** The relations between the records of a story: shown, made and removed. */

export { CharacterConnectionGroups } from './CharacterConnectionGroups';
/** The tab "Connections" of a character. */
export { CharacterConnectionsWorkspace } from './CharacterConnectionsWorkspace';
/**
 * What a character is connected with, in groups. Which targets are in reach (`isCharacterConnectionTargetInScope`,
 * `characterLinkTarget`, `resolveCharacterConnectionNote`) stands in shared/connectionScopes.
 */
export {
  CHARACTER_CONNECTION_GROUPS,
  type CharacterConnectionModel,
  type CharacterConnectionSummary,
  type CharacterConnectionTarget,
  connectionDocumentTargets,
  getCharacterConnections,
  RELATIONSHIP_PRESETS,
} from './connectionModel';
/** For the assistant: whom a text names that it is not linked to, and whether a request asks for that. */
export {
  detectStoryEntityLinkIntent,
  findStoryEntityLinkCandidates,
  type StoryEntityLinkCandidate,
} from './entityLinkCandidates';
/** The links of one record, with a form that adds one. */
export { LinksPanel, type LinksPanelProps } from './LinksPanel';
/** The texts a record is linked to ("Appears in"), and how many documents there are. */
export {
  countLinkedDocumentsForEntity,
  getLinkedDocumentsForEntity,
  type LinkedDocumentSummary,
} from './linkedDocuments';
/** Edit label and remove, for one link. */
export { StoryBibleLinkRowActions } from './StoryBibleLinkRowActions';
/** A field that finds one of many records. */
export { type StoryBibleTargetOption, StoryBibleTargetPicker } from './StoryBibleTargetPicker';
/** Each kind of record: its icon, its texts, its list, its name. */
export { type StoryEntityType, type StoryRecords, storyKinds } from './storyKinds';
/** Loads something for one record or project: late answers for another one are dropped, a failure can be retried. */
export { type Loaded, useLoaded } from './useLoaded';
/** Names as whole phrases of a text. */
export { findWholePhraseOccurrences, phrasePattern, wholePhraseExpression } from './wholePhrases';
