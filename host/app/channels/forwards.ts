import type { LorewickDatabase } from '../../workspace/lorewickDatabase';
import { getDatabase } from '../appState';

/** Creates handlers that call an operation of the open workspace by its name. The operation validates the input. */
export const forwards = <const Table extends Record<string, keyof LorewickDatabase>>(table: Table) =>
  Object.fromEntries(
    Object.entries(table).map(([name, operation]) => [
      name,
      (...received: unknown[]) =>
        (getDatabase() as unknown as Record<string, (...input: unknown[]) => unknown>)[operation]?.(
          ...received,
        ),
    ]),
  ) as { [Name in keyof Table]: LorewickDatabase[Table[Name]] };
