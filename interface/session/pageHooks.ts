/**
 * What the open editors answer on the window, for the session and for the host. Each is there only while an editor
 * is shown or has unsaved text.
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

export { hasUnsavedText as hasPendingSave, saveTexts as flushEditor } from './unsavedWork';
