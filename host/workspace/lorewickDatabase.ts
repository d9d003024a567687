import { styleOperations } from '../ai/styleProfiles';
import { aiRecordOperations } from '../database/aiRecords';
import { coverOperations } from '../database/books/covers';
import { bookCreation } from '../database/books/create';
import { partOperations } from '../database/books/parts';
import { orderOperations } from '../database/books/reorder';
import { bookSettings } from '../database/books/settings';
import { documentCreation } from '../database/documents/create';
import { documentDeletion } from '../database/documents/delete';
import { documentReaders } from '../database/documents/read';
import { documentSaves } from '../database/documents/save';
import { featureOperations } from '../database/features';
import { activityOperations } from '../database/history/activity';
import { commentOperations } from '../database/history/comments';
import { revisionOperations } from '../database/history/revisions';
import { mediaOperations } from '../database/media/operations';
import { preferenceOperations } from '../database/preferences';
import { projectOperations } from '../database/projects';
import { settingsOperations } from '../database/settings';
import { tagOperations } from '../database/tags/store';
import { WorkspaceDatabase } from '../database/workspaceDatabase';
import { graphReaders } from '../graph/graphReaders';
import { atticusOperations } from '../import/atticusImport';
import { importOperations } from '../import/library';
import { characterOperations } from '../storybible/characters';
import { contributorOperations } from '../storybible/contributors';
import { itemOperations } from '../storybible/items';
import { linkOperations } from '../storybible/links';
import { locationOperations } from '../storybible/locations/operations';
import { organizationOperations } from '../storybible/organizations';
import { referenceOperations } from '../storybible/references/store';
import { richTextOperations } from '../storybible/richText/store';
import { secretOperations } from '../storybible/secrets';
import { timelineOperations } from '../storybible/timeline';
import { backupOperations } from './backups';
import { lifeCycleOperations } from './opening';
import { searchOperations } from './searchCorpus';
import { snapshotOperations } from './snapshot';

/**
 * The operations of every area: a new operation is one line in its area's table, a new area one line here.
 * `coordinated` operations run one at a time, in the queue of changes; `direct` ones run at once.
 */
const AREAS = [
  lifeCycleOperations,
  settingsOperations,
  preferenceOperations,
  snapshotOperations,
  projectOperations,
  featureOperations,
  documentReaders,
  documentSaves,
  documentCreation,
  documentDeletion,
  revisionOperations,
  commentOperations,
  activityOperations,
  searchOperations,
  bookCreation,
  partOperations,
  orderOperations,
  coverOperations,
  bookSettings,
  mediaOperations,
  importOperations,
  atticusOperations,
  characterOperations,
  locationOperations,
  timelineOperations,
  secretOperations,
  organizationOperations,
  itemOperations,
  contributorOperations,
  linkOperations,
  richTextOperations,
  referenceOperations,
  graphReaders,
  tagOperations,
  aiRecordOperations,
  styleOperations,
  backupOperations,
] as const;

// biome-ignore lint/suspicious/noExplicitAny: the arguments of any operation
type Operation = (ws: WorkspaceDatabase, ...args: any[]) => unknown;
type Bound<Table> = {
  [Name in keyof Table]: Table[Name] extends (ws: WorkspaceDatabase, ...args: infer Args) => infer Result
    ? (...args: Args) => Result
    : never;
};
type AllOf<Union> = (Union extends unknown ? (one: Union) => void : never) extends (all: infer All) => void
  ? All
  : never;
type Area = (typeof AREAS)[number];

/** A workspace with the operations of all areas as its methods. */
export type LorewickDatabase = WorkspaceDatabase &
  Bound<AllOf<Area['coordinated']>> &
  Bound<AllOf<Area['direct']>>;

class AssembledDatabase extends WorkspaceDatabase {
  constructor(workspacePath: string) {
    super(workspacePath);
    for (const { coordinated, direct } of AREAS) {
      for (const [name, operation] of operationsOf(coordinated)) {
        this.#offer(name, (...args) =>
          this.coordinateWorkspaceMutation(async () => operation(this, ...args)),
        );
      }
      for (const [name, operation] of operationsOf(direct))
        this.#offer(name, (...args) => operation(this, ...args));
    }
  }

  #offer(name: string, value: (...args: unknown[]) => unknown): void {
    if (name in this) throw new Error(`Two operations are called ${name}.`);
    Object.defineProperty(this, name, { value });
  }
}

const operationsOf = (table: object) => Object.entries(table) as [string, Operation][];

export const LorewickDatabase = AssembledDatabase as unknown as new (
  workspacePath: string,
) => LorewickDatabase;
