import type { FrameStore } from './frameStore';

/** A throttle: while the author types, the right sidebar gets the plain text at this interval. */
const EDITOR_STATS_DEBOUNCE_MS = 250;
/** A debounce: the live preview is updated after this pause in typing. */
const PREVIEW_DEBOUNCE_MS = 1250;

/**
 * Passes the open editor's text to the right sidebar: HTML while the preview is shown, else plain text. HTML is slow to
 * create, so while the author types, the preview waits for a pause.
 */
export function createEditorFeed(frame: FrameStore, serializeEditor: () => string | null | undefined) {
  let selectedId: string | null = null;
  /** The document in the editor. Just after another one was selected, it is still the previous one. */
  let loadedId: string | null = null;
  let isPreviewShown = false;
  let plainText = '';
  let html = '';
  let statsTimer: ReturnType<typeof setTimeout> | undefined;
  let previewTimer: ReturnType<typeof setTimeout> | undefined;

  const publishText = () => frame.setState({ editorPlainText: { documentId: loadedId, text: plainText } });

  const stop = () => {
    clearTimeout(statsTimer);
    clearTimeout(previewTimer);
    statsTimer = undefined;
  };

  function publishTextSoon(): void {
    // Not restarted by the next key: otherwise nothing would be updated for as long as the author types.
    statsTimer ??= setTimeout(() => {
      statsTimer = undefined;
      publishText();
    }, EDITOR_STATS_DEBOUNCE_MS);
  }

  function refreshPreview(): void {
    clearTimeout(previewTimer);
    html = serializeEditor() ?? html;
    frame.setState({
      previewLiveContent: selectedId && html ? { documentId: selectedId, content: html } : null,
      previewRefreshPending: false,
    });
  }

  function refreshPreviewSoon(): void {
    clearTimeout(previewTimer);
    previewTimer = setTimeout(refreshPreview, PREVIEW_DEBOUNCE_MS);
    frame.setState({ previewRefreshPending: true });
  }

  return {
    /** `loaded` is the document's HTML, given only when the editor has just loaded it. */
    contentChanged(text: string, loaded?: string): void {
      if (loaded !== undefined) {
        loadedId = selectedId;
        html = loaded;
      }
      if (loadedId !== selectedId) return;
      plainText = text;
      if (!isPreviewShown) publishTextSoon();
      else if (loaded !== undefined) refreshPreview();
      else refreshPreviewSoon();
    },

    /** Must be called before the editor reports the new document, so directly when the selection changes. */
    documentSelected(documentId: string | null): void {
      if (documentId === selectedId) return;
      selectedId = documentId;
      stop();
      frame.setState({ previewLiveContent: null, previewRefreshPending: false });
    },

    previewShown(isShown: boolean): void {
      if (isShown === isPreviewShown) return;
      isPreviewShown = isShown;
      clearTimeout(previewTimer);
      frame.setState({ previewRefreshPending: false });
      if (!loadedId || loadedId !== selectedId) return;
      if (isShown) refreshPreview();
      else publishText();
    },

    stop,
  };
}

export type EditorFeed = ReturnType<typeof createEditorFeed>;
