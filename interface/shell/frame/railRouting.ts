/**
 * Where links lead that are followed inside a page. Until the rail is there, a record opens on its own page: that is
 * what happens whenever it cannot be shown beside the text.
 */
import type { EditorRailMode } from '../../editor/viewPreferences';
import { LEAVE_ORDER, mayLeave } from '../navigation/guards';
import type { ConnectionSource } from '../pages/pageProperties';
import type { SectionId } from '../session/store';
import type { Session } from '../session/useSession';
import type { EntityReference, WorldbuildingTab } from './frameStore';

export const selectRightRailTab = ({ frame }: Session, rightSidebarTab: EditorRailMode): void =>
  frame.setState({ quickView: null, rightSidebarTab });

export const openQuickView = ({ callbacks }: Session, { type, id }: EntityReference): void =>
  void callbacks.onLinkNavigate(type, id);

export const closeQuickView = ({ frame }: Session): void => frame.setState({ quickView: null });

export const followContextLink = ({ callbacks }: Session, type: string, id: string): void =>
  void callbacks.onLinkNavigate(type, id);

export const openCharacterConnection = (
  { callbacks, ctx }: Session,
  type: string,
  id: string,
  character: ConnectionSource,
): void => {
  if (character.projectId === ctx.store.getState().project?.id) void callbacks.onLinkNavigate(type, id);
};

const COLLECTIONS: Record<string, { section: SectionId; tab?: WorldbuildingTab }> = {
  item: { section: 'items' },
  character: { section: 'characters' },
  timeline_event: { section: 'timeline' },
  organization: { section: 'worldbuilding', tab: 'organizations' },
  secret: { section: 'worldbuilding', tab: 'secrets' },
};

/** Opens a section of the story bible for the book whose page the author comes from. */
export function openStoryCollection(session: Session, type: string): void {
  if (!mayLeave(LEAVE_ORDER.storyOnly, () => openStoryCollection(session, type))) return;
  const { section, tab } = COLLECTIONS[type] ?? { section: 'worldbuilding', tab: 'locations' };
  session.frame.setState({
    storyCollectionBookId: session.ctx.store.getState().activeBookId,
    ...(tab ? { worldbuildingTab: tab } : {}),
  });
  session.callbacks.onSectionChange(section);
}

export function openReference({ ctx, callbacks, frame }: Session, referenceFocusId: string): void {
  if (!ctx.store.getState().enabledPluginIds.includes('reference-library'))
    window.alert(ctx.t('references.enable'));
  else if (callbacks.onSectionChange('reference-library')) frame.setState({ referenceFocusId });
}

export const focusComment = ({ frame }: Session, focusedCommentId: string): void =>
  frame.setState(({ commentFocusNonce }) => ({ focusedCommentId, commentFocusNonce: commentFocusNonce + 1 }));

export function activateComment(session: Session, commentId: string): void {
  focusComment(session, commentId);
  selectRightRailTab(session, 'comments');
}

export const refreshComments = ({ frame }: Session): void =>
  frame.setState(({ commentsRefreshKey }) => ({ commentsRefreshKey: commentsRefreshKey + 1 }));

/** The rail deleted a comment; its mark is still in the text. */
export function removeCommentMark(session: Session, commentId: string): void {
  refreshComments(session);
  session.frame.setState(({ focusedCommentId }) => ({
    pendingCommentRemovalId: commentId,
    focusedCommentId: focusedCommentId === commentId ? null : focusedCommentId,
  }));
}
