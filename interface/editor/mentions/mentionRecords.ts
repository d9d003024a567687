import type { CharacterRecord, LocationRecord, TimelineEventRecord } from '../../../shared/records';
import { createStore } from '../../session/observable';
import { storyList } from '../../session/storyLists';

interface Lists {
  characters: readonly CharacterRecord[];
  locations: readonly LocationRecord[];
  timelineEvents: readonly TimelineEventRecord[];
}

const NONE: Lists = { characters: [], locations: [], timelineEvents: [] };

/** A cache of the records of a project that a text can mention. */
class MentionRecords {
  readonly store = createStore(NONE);
  private projectId: string | null = null;

  show(projectId: string): void {
    if (projectId === this.projectId) return;
    this.projectId = projectId;
    this.store.setState(NONE);
    this.load();
  }

  /** To be called after a mention has created a record. */
  reload = (): void => {
    for (const kind of ['character', 'location'] as const)
      if (this.projectId) storyList(kind, this.projectId).outdate();
    this.load();
  };

  /** If a list can't be loaded, the old one stays. */
  load = (): void => {
    const { projectId } = this;
    if (!projectId) return;
    const keep = <Name extends keyof Lists>(name: Name, answer: Promise<Lists[Name]>) =>
      void answer.then(
        (list) => projectId === this.projectId && this.store.setState({ [name]: list } as Partial<Lists>),
        () => {},
      );
    const { characters, locations, timeline } = window.lorewick;
    keep('characters', characters.list(projectId));
    keep('locations', locations.list(projectId));
    keep('timelineEvents', timeline.list(projectId));
  };
}

const caches = new WeakMap<object, MentionRecords>();

/** The cache of an editor panel: a long list of characters isn't loaded again for each chapter that is opened. */
export function mentionRecordsOf(panel: object): MentionRecords {
  const records = caches.get(panel) ?? new MentionRecords();
  caches.set(panel, records);
  return records;
}
