/**
 * What the list of unsaved work answers on the window, for the host and for the session. Each is there only while
 * there is anybody to ask.
 */
declare global {
  interface Window {
    /** Ends when every save under way or waiting has been tried; never rejects. */
    __lorewickFlushPendingSave?(): Promise<void>;
    __lorewickHasPendingSave?(): boolean;
    __lorewickSerializeEditorHtml?(): string | null | undefined;
    /** Stops the document's saves and keeps its draft until the deletion is decided. */
    __lorewickPrepareDocumentDelete?(documentId: string): Promise<DeletionGuard | undefined>;
  }
}

export interface DeletionGuard {
  commit(): void;
  rollback(): void;
}
