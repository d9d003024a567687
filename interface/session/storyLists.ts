import { useEffect, useRef } from 'react';
import type {
  CharacterRecord,
  ItemRecord,
  LinkEntityType,
  LinkRecord,
  LocationRecord,
  MediaAssetRecord,
  OrganizationRecord,
  SecretRecord,
  TimelineEventRecord,
} from '../../shared/records';
import { createStore, type Store, useStore } from './observable';
import { type Loaded, useLoaded } from './useLoaded';

/** The record types of the story bible. */
export interface StoryRecords {
  character: CharacterRecord;
  location: LocationRecord;
  timeline_event: TimelineEventRecord;
  secret: SecretRecord;
  organization: OrganizationRecord;
  item: ItemRecord;
}

interface Listed extends StoryRecords {
  link: LinkRecord;
  media: MediaAssetRecord;
}
type ListKind = keyof Listed;

/** Loads a list once, without the shared cache. */
export const readStoryList: { [Kind in ListKind]: (projectId: string) => Promise<Listed[Kind][]> } = {
  character: (projectId) => window.lorewick.characters.list(projectId),
  location: (projectId) => window.lorewick.locations.list(projectId),
  timeline_event: (projectId) => window.lorewick.timeline.list(projectId),
  secret: (projectId) => window.lorewick.secrets.list(projectId),
  organization: (projectId) => window.lorewick.organizations.list(projectId),
  item: (projectId) => window.lorewick.items.listProject(projectId),
  link: (projectId) => window.lorewick.links.listProject(projectId),
  media: (projectId) => window.lorewick.media.list(projectId),
};

interface ListState<Stored> {
  /** The records as last loaded or changed; undefined before the first response. */
  records?: Stored[];
  /** Rises with every complete list that was received. */
  answers: number;
  /** Rises whenever the list is invalidated: views that show it then reload it. */
  changes: number;
  /** Whether the latest request has failed. */
  hasFailed: boolean;
}

/** A cache of all records of one type in a project, shared by the views that show them. */
export class StoryList<Stored extends { id: string }> {
  readonly store = createStore<ListState<Stored>>({ answers: 0, changes: 0, hasFailed: false });
  private running: Promise<void> | null = null;

  constructor(private readonly read: () => Promise<Stored[]>) {}

  /** The current records, which may be newer than those rendered. */
  get records(): Stored[] {
    return this.store.getState().records ?? [];
  }

  /** Calls during a request join it. Never rejects. */
  load = (): Promise<void> => {
    if (this.running) return this.running;
    const request: Promise<void> = this.read().then(
      (records) => this.end(request, ({ answers }) => ({ records, answers: answers + 1, hasFailed: false })),
      () => this.end(request, () => ({ hasFailed: true })),
    );
    this.running = request;
    return request;
  };

  reload = (): Promise<void> => {
    this.running = null;
    return this.load();
  };

  /** Takes the complete list that the host returned for a save. */
  replace = (records: Stored[]): void => {
    this.store.setState(({ answers }) => ({ records, answers: answers + 1, hasFailed: false }));
    if (this.running) this.outdate();
  };

  /** Adds or replaces the record that the host returned for a save. */
  keep = (saved: Stored): void =>
    this.change((records) =>
      records.some(({ id }) => id === saved.id)
        ? records.map((one) => (one.id === saved.id ? saved : one))
        : [...records, saved],
    );

  /** Removes a deleted record. */
  drop = (deletedId: string): void => this.change((records) => records.filter(({ id }) => id !== deletedId));

  /**
   * Invalidates the list: the views that show it reload it. The response to a request under way is ignored, because it
   * may contain the old records.
   */
  outdate = (): void => {
    this.running = null;
    this.store.setState(({ changes }) => ({ changes: changes + 1 }));
  };

  private end(request: Promise<void>, take: (state: ListState<Stored>) => Partial<ListState<Stored>>): void {
    if (this.running !== request) return;
    this.running = null;
    this.store.setState(take);
  }

  /** Changes the cached records. During a request, or before the first response, the list is reloaded as well. */
  private change(change: (records: Stored[]) => Stored[]): void {
    const { records } = this.store.getState();
    if (records) this.store.setState({ records: change(records) });
    if (this.running || !records) this.outdate();
  }
}

const NONE = createStore<ListState<never>>({ answers: 0, changes: 0, hasFailed: false });

const lists = new Map<string, unknown>();

export function storyList<Kind extends ListKind>(kind: Kind, projectId: string): StoryList<Listed[Kind]> {
  const key = `${kind} ${projectId}`;
  const list = lists.get(key) ?? new StoryList(() => readStoryList[kind](projectId));
  lists.set(key, list);
  return list as StoryList<Listed[Kind]>;
}

/** Invalidates all lists of a project, after a change that may affect any of them. */
export function outdateStoryLists(projectId: string): void {
  for (const kind of Object.keys(readStoryList) as ListKind[]) storyList(kind, projectId).outdate();
}

/**
 * Clears the cache when another project or workspace opens: the lists may take many megabytes, and a copied workspace
 * has projects with the same ids.
 */
export const forgetStoryLists = (): void => lists.clear();

export interface ShownList<Stored> extends Loaded<Stored[]> {
  /** Whether the list was loaded since the view was opened. Until then the view shows it read-only. */
  isFresh: boolean;
}

/** Returns the cached records at once and reloads them (stale while revalidate). Nothing if `list` is null. */
export function useList<Stored extends { id: string }>(list: StoryList<Stored> | null): ShownList<Stored> {
  const { records, answers, changes, hasFailed } = useStore(
    (list?.store ?? NONE) as Store<ListState<Stored>>,
    (state) => state,
  );
  const opened = useRef({ list, answers });
  if (opened.current.list !== list) opened.current = { list, answers };
  useEffect(() => void list?.load(), [list, changes]);
  return {
    value: records,
    isFresh: answers > opened.current.answers,
    isLoading: list !== null && records === undefined && !hasFailed,
    hasFailed,
    reload: async () => list?.reload(),
    replace: (changed) => list?.replace(changed),
  };
}

/** All records of one type in a project; nothing while `projectId` is null. */
export const useStoryList = <Kind extends ListKind>(
  kind: Kind,
  projectId: string | null,
): ShownList<Listed[Kind]> => useList(projectId === null ? null : storyList(kind, projectId));

/** Pass it a request that creates, changes or deletes links: the views that show links then reload them. */
export async function changeLinks<Answer>(projectId: string, change: Promise<Answer>): Promise<Answer> {
  try {
    return await change;
  } finally {
    storyList('link', projectId).outdate();
  }
}

/** The links from and to one record; nothing if `record` is null. */
export function useRecordLinks(
  projectId: string,
  record: { entityType: LinkEntityType; entityId: string } | null,
): Loaded<LinkRecord[]> {
  const changes = useStore(storyList('link', projectId).store, (links) => links.changes);
  return useLoaded(
    record && JSON.stringify([projectId, record.entityType, record.entityId]),
    async () => (record ? window.lorewick.links.list({ projectId, ...record }) : []),
    `${changes}`,
  );
}
