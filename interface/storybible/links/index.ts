/** The relations between the records of a story: shown, made and removed. */

/** The tab "Connections" of a character. */
export { CharacterConnectionsWorkspace } from './CharacterConnectionsWorkspace';
/** What a character is connected with. Which targets are in reach stands in shared/storybible/connectionScopes. */
export {
  type CharacterConnectionSummary,
  connectionDocumentTargets,
} from './connectionModel';
/** For the assistant: whom a text names that it is not linked to, and whether a request asks for that. */
export {
  detectStoryEntityLinkIntent,
  findStoryEntityLinkCandidates,
  type StoryEntityLinkCandidate,
} from './entityLinkCandidates';
/** The links of one record, with a form that adds one. */
export { LinksPanel } from './LinksPanel';
/** The texts a record is linked to ("Appears in"). */
export { getLinkedDocumentsForEntity } from './linkedDocuments';
/** Edit label and remove, for one link. */
export { StoryBibleLinkRowActions } from './StoryBibleLinkRowActions';
/** A field that finds one of many records. */
export { StoryBibleTargetPicker } from './StoryBibleTargetPicker';
/** Each kind of record: its icon, its texts, its list, its name. */
export { type StoryEntityType, storyKinds } from './storyKinds';
