import { useEffect, useRef, useState } from 'react';
import type { DocumentRecord, ManuscriptImportPreview } from '../../../shared/records';
import { hostSentence, useTranslation } from '../../i18n';

export type ImportMode = 'detected' | 'single-chapter';

interface Book {
  projectId: string;
  manuscriptId: string;
}

// Errors are ignored: the host also drops the analysis when another workspace is opened.
const cancelAnalysis = (analysisId: string): void =>
  void window.lorewick.documents.cancelBookManuscriptImport(analysisId)?.catch?.(() => {});

/** The steps of an import: choosing a file, its analysis, the confirmation. The state lasts for one opened dialog. */
export function useManuscriptImport(
  book: Book,
  { onImported }: { onImported(documents: DocumentRecord[]): void },
) {
  const t = useTranslation();
  const [preview, setPreview] = useState<ManuscriptImportPreview | null>(null);
  const [mode, setMode] = useState<ImportMode>('detected');
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  // A ref, since a double click comes before the buttons are rendered as disabled.
  const isRunning = useRef(false);
  const isShown = useRef(true);
  /** The analysis whose text the host holds in memory. It must be cancelled if the text isn't imported. */
  const openAnalysisId = useRef<string | null>(null);

  function releaseAnalysis(): void {
    if (openAnalysisId.current) cancelAnalysis(openAnalysisId.current);
    openAnalysisId.current = null;
  }
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
      releaseAnalysis();
    };
  }, []);

  async function run(task: () => Promise<void>, failure: 'readFailed' | 'importFailed'): Promise<void> {
    if (isRunning.current) return;
    isRunning.current = true;
    setBusy(true);
    setError('');
    try {
      await task();
    } catch (cause) {
      setError(hostSentence(cause, t(`book.manuscriptImport.${failure}`)));
    }
    isRunning.current = false;
    setBusy(false);
  }

  const analyze = (format: 'docx' | 'md') =>
    run(async () => {
      releaseAnalysis();
      const found = await window.lorewick.documents.analyzeBookManuscript({ ...book, format });
      if (!found) return;
      if (!isShown.current) return cancelAnalysis(found.analysisId);
      openAnalysisId.current = found.analysisId;
      setPreview(found);
      setMode(found.detected ? 'detected' : 'single-chapter');
    }, 'readFailed');

  const confirm = () =>
    run(async () => {
      if (!preview) return;
      const { analysisId } = preview;
      try {
        const input = { ...book, analysisId, mode };
        const documents = await window.lorewick.documents.confirmBookManuscriptImport(input);
        if (!documents) throw new Error();
        openAnalysisId.current = null;
        onImported(documents);
      } finally {
        setPreview(null); // the host accepts an analysis only once, also if the import fails
      }
    }, 'importFailed');

  return { preview, mode, setMode, busy, error, analyze, confirm };
}
