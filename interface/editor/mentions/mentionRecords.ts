import type { CharacterRecord, LocationRecord, TimelineEventRecord } from '../../../shared/records';
import { createStore } from '../../session/observable';
import { storyList } from '../../session/storyLists';

interface Lists {
  characters: readonly CharacterRecord[];
  locations: readonly LocationRecord[];
  timelineEvents: readonly TimelineEventRecord[];
}

const NONE: Lists = { characters: [], locations: [], timelineEvents: [] };

/** The records of a project that a text can mention. */
class MentionRecords {
  readonly store = createStore(NONE);
  private projectId: string | null = null;

  show(projectId: string): void {
    if (projectId === this.projectId) return;
    this.projectId = projectId;
    this.store.setState(NONE);
    this.load();
  }

  /** A mention made its record. */
  renew = (): void => {
    for (const kind of ['character', 'location'] as const)
      if (this.projectId) storyList(kind, this.projectId).outdate();
    this.load();
  };

  /** A list that cannot be read stays as it was. */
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

const kept = new WeakMap<object, MentionRecords>();

/** Those of one panel: a long cast is not read again with each chapter that opens in it. */
export function mentionRecordsOf(panel: object): MentionRecords {
  const records = kept.get(panel) ?? new MentionRecords();
  kept.set(panel, records);
  return records;
}
