/** A scan or its linking was refused. `reason` is the message's key below "book.missingConnections". */
export class ReferencesRefused extends Error {
  constructor(readonly reason: 'scopeUnavailable' | 'staleScan') {
    super(reason);
  }
}
