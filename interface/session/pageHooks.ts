/**
 * Functions on `window` through which the host and the session reach unsaved work (`unsavedWork.ts`). They exist only
 * while a form or an autosaved text is registered.
 */
declare global {
  interface Window {
    /** Resolves when every pending save has been tried; never rejects. */
    __lorewickFlushPendingSave?(): Promise<void>;
    __lorewickHasPendingSave?(): boolean;
    __lorewickSerializeEditorHtml?(): string | null | undefined;
    /** Blocks the saves of a document that is being deleted. A rollback allows them again, and restores its draft. */
    __lorewickPrepareDocumentDelete?(documentId: string): Promise<DeletionGuard | undefined>;
  }
}

export interface DeletionGuard {
  commit(): void;
  rollback(): void;
}
