import type { DocumentRecord } from '../../../shared/records';

/** By record id: the record that the last running or queued save will return. */
const pendingSaves = new Map<string, Promise<DocumentRecord>>();

/**
 * Runs the saves of one record one after another. They may send unchanged fields too, so each gets the record that the
 * previous one returned: otherwise two fields saved at the same time would undo each other.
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
