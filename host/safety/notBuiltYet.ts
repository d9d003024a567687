/** What the author can ask for already and gets these answers to: everything here is still to be built. */
export const RESTORING_IS_NOT_BUILT =
  'Restoring a backup is not built yet. Your library and its backups have been left as they are.';
