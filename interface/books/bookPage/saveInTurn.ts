import type { DocumentRecord } from '../../../shared/records';

/** For each record with a save that runs or waits: the record as the last of them will leave it. */
const waiting = new Map<string, Promise<DocumentRecord>>();

/**
 * A save sends fields along that it doesn't change. So the saves of one record go one after another, and each is built
 * from what the one before answered: otherwise two fields saved at the same moment would undo each other.
 */
export function saveInTurn<Answer extends { document: DocumentRecord }>(
  record: DocumentRecord,
  request: (newest: DocumentRecord) => Promise<Answer>,
): Promise<Answer> {
  const before = waiting.get(record.id) ?? Promise.resolve(record);
  const answer = before.then(request);
  const newest = answer.then(
    ({ document }) => document,
    () => before,
  );
  waiting.set(record.id, newest);
  void newest.then(() => {
    if (waiting.get(record.id) === newest) waiting.delete(record.id);
  });
  return answer;
}
