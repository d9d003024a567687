/** Why a scan or its links could not be: a text of the catalogue under "book.missingConnections". */
export class ReferencesRefused extends Error {
  constructor(readonly reason: 'scopeUnavailable' | 'staleScan') {
    super(reason);
  }
}
