/** The journey of the open workspace, kept up to date while its author works. It knows no React. */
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
  /** Null until they were counted for the first time. */
  storyBible: StoryBibleCounts | null;
}

export class LiveJourney {
  readonly store;
  /** The newest lists, as the session holds them. */
  inputs: JourneyInputs = { documents: [], projects: [] };
  /** Hears what is news to the author. */
  onNews: ((result: JourneySyncResult) => void) | null = null;
  private isBootstrapped = false;
  /** Documents whose last words could not be credited, with what they counted before those. */
  private readonly owed = new Map<string, number>();

  constructor(readonly databasePath: string | null) {
    this.store = createStore<JourneyState>({
      profile: readAuthorJourneyProfile(databasePath),
      storyBible: null,
    });
  }

  /** What stands there at the first time is no news. Nothing is evaluated before the story bible was counted. */
  synchronize(): void {
    if (!this.databasePath || !this.store.getState().storyBible) return;
    const bootstrap = !this.isBootstrapped;
    this.isBootstrapped = true;
    this.take(unlessStorageIsFull(() => this.sync(0, bootstrap)));
  }

  /** Minutes were recorded. */
  historyChanged(): void {
    if (this.isBootstrapped) this.synchronize();
  }

  /** Another part of the application stored a profile. */
  reload(): void {
    this.store.setState({ profile: readAuthorJourneyProfile(this.databasePath) });
  }

  /**
   * Credits what a saved document has grown, as long as the lists still hold its count from before. Everything is
   * stored in one go: when that fails, the next save credits these words too.
   */
  creditSave(documentId: string, wordCount: number): void {
    const { databasePath, documents } = this;
    if (!databasePath || !documentId || !Number.isFinite(wordCount)) return;
    this.owed.set(documentId, documents.find(({ id }) => id === documentId)?.wordCount ?? 0);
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
      this.owed.delete(documentId);
      return credited;
    });
    this.take(result);
  }

  /** The experience it brought, or null when there was nothing to claim. Throws when it could not be stored. */
  claimFortune(): number | null {
    const claimed = claimAuthorJourneyFortune(this.databasePath);
    if (!claimed) return null;
    this.store.setState({ profile: claimed.profile });
    return claimed.xpApplied;
  }

  private get documents(): readonly JourneyDocument[] {
    const { documents } = this.inputs;
    if (this.owed.size === 0) return documents;
    return documents.map((document) => ({
      ...document,
      wordCount: this.owed.get(document.id) ?? document.wordCount,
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

/** The journey must never fail a save, nor the page: what cannot be stored is left as it was. */
export function unlessStorageIsFull<Result>(work: () => Result): Result | null {
  try {
    return work();
  } catch {
    return null;
  }
}
