import type { DocumentRecord } from '../../../shared/records';

/** For each record with a save that runs or waits: the record as the last of them will leave it. */
const pendingSaves = new Map<string, Promise<DocumentRecord>>();

/**
 * A save sends fields along that it doesn't change. So the saves of one record go one after another, and each is built
 * from what the one before answered: otherwise two fields saved at the same moment would undo each other.
 */
export function queueSave<Response extends { document: DocumentRecord }>(
  record: DocumentRecord,
  request: (newest: DocumentRecord) => Promise<Response>,
): Promise<Response> {
  const before = pendingSaves.get(record.id) ?? Promise.resolve(record);
  const response = before.then(request);
  const newest = response.then(
    ({ document }) => document,
    () => before,
  );
  pendingSaves.set(record.id, newest);
  void newest.then(() => {
    if (pendingSaves.get(record.id) === newest) pendingSaves.delete(record.id);
  });
  return response;
}
