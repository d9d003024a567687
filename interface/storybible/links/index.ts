/** Links between the records of a story: the views that show and edit them, and functions that read them. */

export { CharacterConnectionsWorkspace } from './CharacterConnectionsWorkspace';
export {
  type CharacterConnectionSummary,
  connectionDocumentTargets,
} from './connectionModel';
export {
  detectStoryEntityLinkIntent,
  findStoryEntityLinkCandidates,
  type StoryEntityLinkCandidate,
} from './entityLinkCandidates';
export { LinksPanel } from './LinksPanel';
export { getLinkedDocumentsForEntity } from './linkedDocuments';
export { StoryBibleLinkRowActions } from './StoryBibleLinkRowActions';
export { StoryBibleTargetPicker } from './StoryBibleTargetPicker';
export { type StoryEntityType, storyKinds } from './storyKinds';
