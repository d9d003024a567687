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
    /** Pauses the document's saves and keeps its draft until the deletion is committed or rolled back. */
    __lorewickPrepareDocumentDelete?(documentId: string): Promise<DeletionGuard | undefined>;
  }
}

export interface DeletionGuard {
  commit(): void;
  rollback(): void;
}
