/** Navigation through links, the graph, tags and mentions. Some of it switches to another project. */
import type {
  DocumentRecord,
  GraphNode,
  ItemRecord,
  ReferenceMentionTarget,
  TaggedEntity,
  WorkspaceSnapshot,
} from '../../../shared/records';
import type { SessionContext } from '../context';
import { keepNewer } from '../documentList';
import { canOpenSection } from '../sections';
import { applyWorkspaceSnapshot, reportFailure } from '../snapshot';
import type { SectionId, SessionState } from '../store';
import { mayLeave } from '../unsavedWork';
import { pushNavFrame } from './history';
import { type Choice, choose } from './lastChoice';
import { selectDocument } from './moves';
import { switchProject } from './switchProject';

const STORY_PAGES: Record<string, { section: SectionId; notice: string }> = {
  character: { section: 'characters', notice: 'plugins.notices.characters' },
  location: { section: 'worldbuilding', notice: 'plugins.notices.locations' },
  timeline_event: { section: 'timeline', notice: 'plugins.notices.timeline' },
  secret: { section: 'worldbuilding', notice: 'plugins.notices.locations' },
  organization: { section: 'worldbuilding', notice: 'plugins.notices.locations' },
  item: { section: 'items', notice: 'items.enable' },
};

const isStoryEntity = (type: string) => Object.hasOwn(STORY_PAGES, type);

export async function navigateToLink(
  ctx: SessionContext,
  entityType: string,
  entityId: string,
  projectId?: string,
): Promise<void> {
  const { store } = ctx;
  if (!mayLeave(() => void navigateToLink(ctx, entityType, entityId, projectId))) return;
  if (entityType === 'item') return navigateToItem(ctx, entityId, projectId);
  const page = isStoryEntity(entityType) ? STORY_PAGES[entityType] : undefined;
  if (!page) {
    store.setState({ navigationNotice: null });
    selectDocument(ctx, entityId);
    return;
  }
  const state = store.getState();
  if (!canOpenSection(page.section, state)) {
    store.setState({ navigationNotice: page.notice });
    return;
  }
  const choice = choose();
  const book = await findBookOfRecord(ctx, entityType, entityId);
  if (!choice.isLast()) return;
  if (state.activeSection !== page.section) pushNavFrame(store);
  store.setState({
    ...book,
    entityFocus: { type: entityType, id: entityId },
    activeSection: page.section,
    navigationNotice: null,
  });
}

/** `id` if it is a book in `documents`, otherwise null: the book may have been deleted. */
const bookAmong = (documents: readonly DocumentRecord[], id: string | null | undefined): string | null =>
  documents.find((document) => document.id === id && document.type === 'manuscript')?.id ?? null;

/** The book to activate with a story record, because story pages hide the records of other books. */
async function findBookOfRecord(
  { store, bridge }: SessionContext,
  type: string,
  id: string,
): Promise<Pick<SessionState, 'activeBookId'> | null> {
  try {
    const node = await bridge.graph.resolveNode(store.getState().workspacePath ?? '', type, id);
    const { documents, activeBookId } = store.getState();
    return node && { activeBookId: bookAmong(documents, node.manuscriptId ?? activeBookId) };
  } catch {
    return null;
  }
}

/** Where to show an item. Null for items without a book, which no page lists. */
function resolveItemNavigation(items: readonly ItemRecord[], projectId: string, id: string) {
  const item = items.find((candidate) => candidate.id === id && candidate.projectId === projectId);
  return item?.manuscriptId ? { itemId: item.id, manuscriptId: item.manuscriptId } : null;
}

/** Opens an item, if it belongs to the open project and to a book. */
async function navigateToItem({ store, bridge }: SessionContext, id: string, target?: string): Promise<void> {
  const state = store.getState();
  if (!state.project || !canOpenSection('items', state)) {
    store.setState({ navigationNotice: 'items.enable' });
    return;
  }
  const projectId = target ?? state.project.id;
  if (projectId !== state.project.id) return;
  const choice = choose();
  try {
    const place = resolveItemNavigation(await bridge.items.listProject(projectId), projectId, id);
    if (!place || !choice.isLast()) return;
    pushNavFrame(store);
    store.setState({
      activeBookId: place.manuscriptId,
      entityFocus: { type: 'item', id: place.itemId },
      activeSection: 'items',
      navigationNotice: null,
    });
  } catch {
    if (choice.isLast()) store.setState({ navigationNotice: 'items.loadFailed' });
  }
}

export function openGraph(ctx: SessionContext, type: string, id: string, characterTab?: string): void {
  const { store } = ctx;
  if (!mayLeave(() => openGraph(ctx, type, id, characterTab))) return;
  const state = store.getState();
  if (!canOpenSection('graph', state)) {
    store.setState({ navigationNotice: 'plugins.notices.graph' });
    return;
  }
  if (state.activeSection !== 'graph') pushNavFrame(store, graphOrigin(state, type, id, characterTab));
  store.setState({ graphFocus: { type, id }, activeSection: 'graph', navigationNotice: null });
}

/** The history entry's origin: going back from the graph reopens the record, a character on its former tab. */
function graphOrigin(state: SessionState, type: string, id: string, characterTab?: string) {
  const { workspacePath, project } = state;
  if (!workspacePath || !project || !isStoryEntity(type)) return {};
  const tab = type === 'character' ? { characterTab: characterTab ?? 'profile' } : {};
  return { entityOrigin: { workspacePath, projectId: project.id, type, id, ...tab } };
}

function graphNodeDestination({ type, documentType }: GraphNode): SectionId {
  if (type === 'tag') return 'tags';
  if (type === 'reference') return 'reference-library';
  if (type === 'document') return documentType === 'manuscript' ? 'project' : 'editor';
  return STORY_PAGES[type]?.section ?? 'worldbuilding';
}

export async function navigateToGraphNode(ctx: SessionContext, node: GraphNode): Promise<void> {
  const { workspacePath } = ctx.store.getState();
  if (!workspacePath || !mayLeave(() => void navigateToGraphNode(ctx, node))) return;
  const choice = choose();
  try {
    const destination = await resolveGraphNode(ctx, workspacePath, node, choice);
    if (!destination) throw new Error('Graph target unavailable.');
    const { target, section, snapshot } = destination;
    const isDocument = target.type === 'document';
    enterProject(ctx, snapshot, {
      activeBookId: bookAmong(snapshot.documents, target.manuscriptId ?? ctx.store.getState().activeBookId),
      selectedDocumentId: isDocument ? target.id : null,
      entityFocus: isDocument ? null : { type: target.type, id: target.id },
      activeSection: section,
    });
  } catch {
    if (choice.isLast()) ctx.showToast(ctx.t('misc.graphView.navigationUnavailable'), 'error');
  }
}

async function resolveGraphNode(ctx: SessionContext, workspacePath: string, node: GraphNode, choice: Choice) {
  if (node.type === 'reference' || node.type === 'tag') return null;
  const target = await ctx.bridge.graph.resolveNode(workspacePath, node.type, node.id);
  if (!choice.isLast() || !target?.projectId || target.id !== node.id || target.type !== node.type)
    return null;
  const section = graphNodeDestination(target);
  if (!canOpenSection(section, ctx.store.getState())) return null;
  const projectId = target.projectId;
  const { id, type, documentType } = target;
  const snapshot = await switchProject(
    ctx,
    projectId,
    choice,
    ({ documents }) =>
      type !== 'document' ||
      documents.some(
        (document) =>
          document.id === id && document.type === documentType && document.projectId === projectId,
      ),
  );
  return snapshot && { target, section, snapshot };
}

/** If the record can't be opened, rejects with "Unavailable", which the tags page shows, or shows a toast. */
export async function navigateToTaggedEntity(ctx: SessionContext, entity: TaggedEntity): Promise<void> {
  const { entityType, entityId, name, projectId } = entity;
  if (!entity.available || !ctx.store.getState().workspacePath) throw new Error('Unavailable');
  if (entityType === 'reference') return;
  if (entityType !== 'author') {
    const node = { id: entityId, type: entityType, label: name, color: '' };
    return navigateToGraphNode(ctx, projectId ? { ...node, projectId } : node);
  }
  if (!projectId) return;
  if (!canOpenSection('authors', ctx.store.getState())) throw new Error('Unavailable');
  const snapshot = await switchProject(ctx, projectId, choose());
  if (snapshot) enterProject(ctx, snapshot, { authorFocusId: entityId, activeSection: 'authors' });
}

/** Rejects with "Reference mention unavailable." if the mention's target or its book doesn't exist. */
export async function navigateToReferenceMention(
  ctx: SessionContext,
  target: ReferenceMentionTarget,
): Promise<void> {
  // Repeats the call if a form first asks to save or discard. No caller awaits it then, so its errors are logged.
  const resume = () => void navigateToReferenceMention(ctx, target).catch(console.error);
  const { workspacePath } = ctx.store.getState();
  if (!workspacePath || !mayLeave(resume)) return;
  const choice = choose();
  const fail = () => {
    throw new Error('Reference mention unavailable.');
  };
  const resolved = (await ctx.bridge.references.resolveMention({ workspacePath, target })) ?? fail();
  if (!choice.isLast()) return;
  const { entityType: type, entityId: id, projectId, manuscriptId, documentType } = resolved;
  const section = graphNodeDestination({ type, id, documentType, label: '', color: '' });
  if (!canOpenSection(section, ctx.store.getState())) {
    ctx.showToast(ctx.t('references.mentionUnavailable'), 'error');
    return;
  }
  const snapshot = await switchProject(ctx, projectId, choice, ({ documents }) =>
    documents.some((document) => document.id === manuscriptId && document.type === 'manuscript'),
  ).catch(fail);
  if (!snapshot) return;
  const isDocument = type === 'document';
  enterProject(ctx, snapshot, {
    activeBookId: manuscriptId,
    selectedDocumentId: isDocument ? id : null,
    ...(isDocument ? {} : { entityFocus: { type, id } }),
    activeSection: section,
  });
}

function enterProject(ctx: SessionContext, snapshot: WorkspaceSnapshot, place: Partial<SessionState>): void {
  pushNavFrame(ctx.store);
  // Within the project, a text may have been saved since the host made the snapshot.
  const documents = keepNewer(ctx.store.getState().documents, snapshot.documents);
  const failure = applyWorkspaceSnapshot(ctx, snapshot, { ...place, documents, navigationNotice: null });
  reportFailure(failure);
}
