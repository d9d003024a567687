/** The journey of the open workspace, updated while the author works. It doesn't depend on React. */
import { createStore } from '../session/observable';
import { storeTogether } from './entry';
import { createWritingSession } from './history';
import { type AuthorJourneyProfile, readAuthorJourneyProfile, writeAuthorJourneyProfile } from './profile';
import type { JourneyDocument } from './rules';
import type { StoryBibleCounts } from './storyBibleCounts';
import { claimAuthorJourneyFortune, type JourneySyncResult, syncAuthorJourney } from './sync';
import { applyDocumentWordCredit, syncWordCreditPeaks } from './wordCredit';

interface JourneyInputs {
  documents: readonly JourneyDocument[];
  projects: readonly { id: string }[];
}

interface JourneyState {
  profile: AuthorJourneyProfile;
  /** Null until characters and locations have been counted for the first time. */
  storyBible: StoryBibleCounts | null;
}

export class LiveJourney {
  readonly store;
  /** The current documents and projects. `AuthorJourneyProvider` sets them on every render. */
  inputs: JourneyInputs = { documents: [], projects: [] };
  /** Receives the result of each successful `syncAuthorJourney`, to show toasts for new achievements. */
  onNews: ((result: JourneySyncResult) => void) | null = null;
  private isBootstrapped = false;
  /** For documents whose words couldn't be credited because the storage was full: their word counts before that. */
  private readonly uncredited = new Map<string, number>();

  constructor(readonly databasePath: string | null) {
    this.store = createStore<JourneyState>({
      profile: readAuthorJourneyProfile(databasePath),
      storyBible: null,
    });
  }

  /** Checks for new achievements once characters and locations are counted. The first check only stores a baseline. */
  synchronize(): void {
    if (!this.databasePath || !this.store.getState().storyBible) return;
    const bootstrap = !this.isBootstrapped;
    this.isBootstrapped = true;
    this.take(unlessStorageIsFull(() => this.sync(0, bootstrap)));
  }

  /** Called after writing minutes were recorded. */
  historyChanged(): void {
    if (this.isBootstrapped) this.synchronize();
  }

  /** Called after a changed profile was stored. */
  reload(): void {
    this.store.setState({ profile: readAuthorJourneyProfile(this.databasePath) });
  }

  /**
   * Credits the words that a save added. Must be called before `inputs` contains the new word count. If the storage is
   * full, the next save of this document credits these words too.
   */
  creditSave(documentId: string, wordCount: number): void {
    const { databasePath, documents } = this;
    if (!databasePath || !documentId || !Number.isFinite(wordCount)) return;
    this.uncredited.set(documentId, documents.find(({ id }) => id === documentId)?.wordCount ?? 0);
    const result = unlessStorageIsFull(() => {
      const credited = storeTogether(databasePath, () => {
        const stored = readAuthorJourneyProfile(databasePath);
        const known = syncWordCreditPeaks(stored, documents);
        const { profile, creditableWords } = applyDocumentWordCredit(known, documentId, wordCount);
        if (profile !== stored) writeAuthorJourneyProfile(databasePath, profile);
        if (creditableWords === 0) return null;
        createWritingSession(databasePath).recordWordsAdded(creditableWords);
        return this.sync(creditableWords);
      });
      this.uncredited.delete(documentId);
      return credited;
    });
    this.take(result);
  }

  /** Returns the XP gained, or null if the daily fortune can't be claimed now. Throws if the storage is full. */
  claimFortune(): number | null {
    const claimed = claimAuthorJourneyFortune(this.databasePath);
    if (!claimed) return null;
    this.store.setState({ profile: claimed.profile });
    return claimed.xpApplied;
  }

  private get documents(): readonly JourneyDocument[] {
    const { documents } = this.inputs;
    if (this.uncredited.size === 0) return documents;
    return documents.map((document) => ({
      ...document,
      wordCount: this.uncredited.get(document.id) ?? document.wordCount,
    }));
  }

  private sync(wordsAdded: number, bootstrap = false): JourneySyncResult {
    const { documents } = this;
    const { projects } = this.inputs;
    const storyBible = this.store.getState().storyBible ?? undefined;
    return syncAuthorJourney(this.databasePath, documents, projects, wordsAdded, { storyBible, bootstrap });
  }

  private take(result: JourneySyncResult | null): void {
    if (!result) return;
    this.store.setState({ profile: result.profile });
    this.onNews?.(result);
  }
}

/** Returns null if `work` throws: a full storage must not make a save or the page fail. */
export function unlessStorageIsFull<Result>(work: () => Result): Result | null {
  try {
    return work();
  } catch {
    return null;
  }
}
