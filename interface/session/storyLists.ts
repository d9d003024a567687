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

/** What a story consists of. */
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

/** Reads a list for those who need it once. */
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
  /** As they were known last; undefined before the first answer. */
  records?: Stored[];
  /** Rises with every list that came. */
  answers: number;
  /** Rises with every change after which the list has to be read again. */
  changes: number;
  /** The newest request has. */
  hasFailed: boolean;
}

/** All records of one kind in a project, the same for every view that shows them. */
export class StoryList<Stored extends { id: string }> {
  readonly store = createStore<ListState<Stored>>({ answers: 0, changes: 0, hasFailed: false });
  private running: Promise<void> | null = null;

  constructor(private readonly read: () => Promise<Stored[]>) {}

  /** As they are known at this moment, which may be newer than what is drawn. */
  get records(): Stored[] {
    return this.store.getState().records ?? [];
  }

  /** One request serves all who ask until it is answered. Never rejects. */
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

  /** Takes the list that a save answered with. */
  replace = (records: Stored[]): void => {
    this.store.setState(({ answers }) => ({ records, answers: answers + 1, hasFailed: false }));
    if (this.running) this.outdate();
  };

  /** A save answered with the record alone. */
  keep = (saved: Stored): void =>
    this.change((records) =>
      records.some(({ id }) => id === saved.id)
        ? records.map((one) => (one.id === saved.id ? saved : one))
        : [...records, saved],
    );

  /** The record was deleted. */
  drop = (deletedId: string): void => this.change((records) => records.filter(({ id }) => id !== deletedId));

  /**
   * The list has to be read again, by whoever shows it. A reading that began before would bring back what it was, so
   * its answer is dropped.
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

  /** What is held may lack what others have changed: until it was read, it is no whole list. */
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

/** After a change that may have touched any of them. */
export function outdateStoryLists(projectId: string): void {
  for (const kind of Object.keys(readStoryList) as ListKind[]) storyList(kind, projectId).outdate();
}

/** With every other project: its lists may be many megabytes, and a copied library holds projects of the same ids. */
export const forgetStoryLists = (): void => lists.clear();

export interface ShownList<Stored> extends Loaded<Stored[]> {
  /** Read since the view was opened. Until then the records are only there to be looked at: nothing is edited. */
  isFresh: boolean;
}

/** What a list held last at once, and then the newest; nothing for null. */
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

/** Every record of a kind in a project; nothing while the project is null. */
export const useStoryList = <Kind extends ListKind>(
  kind: Kind,
  projectId: string | null,
): ShownList<Listed[Kind]> => useList(projectId === null ? null : storyList(kind, projectId));

/** Sends a change of the project's links. Whoever shows links learns of it, wherever it was made. */
export async function changeLinks<Answer>(projectId: string, change: Promise<Answer>): Promise<Answer> {
  try {
    return await change;
  } finally {
    storyList('link', projectId).outdate();
  }
}

/** The links of one record, at either end; nothing without a record. */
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
