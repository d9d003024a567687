/** Finds characters and locations that a chapter mentions but isn't linked to. This needs no AI service. */
import { linkEntityToDocument } from '../../editor/mentions/linkMention';
import { changeLinks } from '../../session/storyLists';
import { findStoryEntityLinkCandidates, type StoryEntityLinkCandidate } from '../../storybible/links';
import type { Assistant } from './assistant';

export interface EntityLinkReview {
  documentId: string;
  documentTitle: string;
  candidates: StoryEntityLinkCandidate[];
}

export async function findEntityLinks(assistant: Assistant): Promise<void> {
  const { context, t } = assistant.surroundings;
  const { document, bookScope, sceneText, isInBook } = context;
  if (!document || !bookScope || !isInBook || !sceneText) {
    assistant.store.setState({ error: t('ai.assistant.entityLinksUnavailable'), linkReview: null });
    return;
  }
  const { projectId } = bookScope;
  const find = async () => {
    const { lorewick } = window;
    const [characters, locations, existingLinks] = await Promise.all([
      lorewick.characters.list(projectId),
      lorewick.locations.list(projectId),
      lorewick.links.listProject(projectId),
    ]);
    const candidates = findStoryEntityLinkCandidates({
      ...{ text: sceneText, documentId: document.id, bookScope },
      ...{ characters, locations, existingLinks },
    });
    return { linkReview: { documentId: document.id, documentTitle: document.title, candidates } };
  };
  await assistant.request(t('ai.assistant.entityLinksLinkFailed'), find, { answer: null });
}

/** Links characters and locations to the chapter that mentions them, and removes them from the list of proposals. */
export async function linkEntities(
  { store, surroundings }: Assistant,
  candidates: readonly StoryEntityLinkCandidate[],
): Promise<void> {
  const { context, t, showToast } = surroundings;
  const review = store.getState().linkReview;
  const projectId = context.project?.id;
  if (!review || !projectId || candidates.length === 0) return;
  store.setState({ isLinking: true, error: null });
  try {
    for (const { entityType, entityId } of candidates)
      await changeLinks(
        projectId,
        linkEntityToDocument({ projectId, documentId: review.documentId }, { entityType, entityId }),
      );
    store.setState(({ linkReview }) => ({
      isLinking: false,
      linkReview:
        linkReview?.documentId === review.documentId
          ? { ...linkReview, candidates: linkReview.candidates.filter((one) => !candidates.includes(one)) }
          : linkReview,
    }));
    showToast(t('ai.assistant.entityLinksLinked', { count: candidates.length }), 'success');
  } catch {
    const error = t('ai.assistant.entityLinksLinkFailed');
    store.setState({ isLinking: false, error });
    showToast(error, 'error');
  }
}
