import type { LorewickDatabase } from '../../workspace/lorewickDatabase';
import { getDatabase } from '../session';

/**
 * Handlers that hand what they receive to an operation of the open workspace, given by its name. The operation
 * judges its input and words every refusal.
 */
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
