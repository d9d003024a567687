import { readFileSync, statSync } from 'node:fs';
import type { Dialogs } from './dialogs';

interface StandIn {
  dialogs?: { title?: string; answer: string | string[] | number | null }[];
  versionFeed?: string;
}

/**
 * Answers dialogs in tests, from a file that is read again for each dialog. Each entry serves once. When entries are
 * added at the end, the used ones stay used; any other change of the file makes all of them unused.
 */
export class StandInFile {
  private writtenAt = 0;
  private entries: string[] = [];
  private readonly used = new Set<number>();

  constructor(private readonly path: string | null) {}

  private read(): StandIn {
    if (this.path === null) return {};
    const writtenAt = statSync(this.path).mtimeMs;
    const standIn = JSON.parse(readFileSync(this.path, 'utf8')) as StandIn;
    const entries = (standIn.dialogs ?? []).map((entry) => JSON.stringify(entry));
    const isContinued =
      entries.length > this.entries.length && this.entries.every((entry, index) => entries[index] === entry);
    if (writtenAt !== this.writtenAt && !isContinued) this.used.clear();
    this.writtenAt = writtenAt;
    this.entries = entries;
    return standIn;
  }

  versionFeed(): string | null {
    return this.read().versionFeed ?? null;
  }

  /** The first unused answer for a dialog of this title; null when none is left, as if it had been cancelled. */
  answer(title: string): string | string[] | number | null {
    const entries = this.read().dialogs ?? [];
    const index = entries.findIndex(
      (entry, at) => !this.used.has(at) && (entry.title === undefined || entry.title === title),
    );
    if (index < 0) return null;
    this.used.add(index);
    return entries[index]?.answer ?? null;
  }
}

/** Dialogs for tests. They never show, because `standIn` has the author's answers. */
export const scriptedDialogs = (standIn: StandInFile): Dialogs => ({
  open: async ({ title }) => {
    const answer = standIn.answer(title);
    return typeof answer === 'string' ? [answer] : Array.isArray(answer) ? answer : [];
  },
  savePath: async ({ title }) => {
    const answer = standIn.answer(title);
    return typeof answer === 'string' ? answer : null;
  },
  message: async ({ title, cancelButton }) => {
    const answer = standIn.answer(title);
    return typeof answer === 'number' ? answer : cancelButton;
  },
});
