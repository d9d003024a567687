import { PenLine, Sparkles } from 'lucide-react';
import { useMemo, useState } from 'react';
import type { DocumentRecord, StyleProfileRecord } from '../../../shared/records';
import { useLocale, useTranslation } from '../../i18n';
import type { SessionCallbacks, WritingAnalysisScope } from '../../session/pageProperties';
import { Button, Fold, SegmentedControl } from '../../ui';
import { GrammarCheckPanel } from './GrammarCheckPanel';
import { PacingCheckPanel } from './PacingCheckPanel';
import {
  matchesWritingAnalysisScope,
  resolveWritingAnalysisDocuments,
  type WritingAnalysisInput,
  writingAnalysisText,
} from './scope';
import styles from './WritingAnalysisPanel.module.css';
import { hasSufficientStyleInsights, WritingInsightsCard } from './WritingInsightsCard';

export interface WritingAnalysisPanelProps
  extends Omit<WritingAnalysisInput, 'scope'>,
    Pick<SessionCallbacks, 'onAnalyzeStyle'> {
  /** The text of the open document in the editor, with unsaved changes. */
  editorPlainText: string;
  styleAnalyzerEnabled: boolean;
  grammarCheckEnabled: boolean;
  showPacing: boolean;
  styleProfile: StyleProfileRecord | null;
}

/** Analyses style, pace and grammar of the open document or the whole book, without an AI service. */
export function WritingAnalysisPanel(panel: WritingAnalysisPanelProps) {
  const { documents, projectId, bookId, documentId, editorPlainText, onAnalyzeStyle } = panel;
  const t = useTranslation();
  const [scope, setScope] = useState<WritingAnalysisScope>(documentId ? 'chapter' : 'book');
  const [status, setStatus] = useState<'idle' | 'running' | 'error'>('idle');
  const sources = useMemo(
    () => resolveWritingAnalysisDocuments({ documents, projectId, bookId, documentId, scope }),
    [documents, projectId, bookId, documentId, scope],
  );
  const profile = matchesWritingAnalysisScope(panel.styleProfile, sources) ? panel.styleProfile : null;
  const isRunning = status === 'running';

  async function analyze() {
    setStatus('running');
    try {
      await onAnalyzeStyle(scope);
      setStatus('idle');
    } catch {
      setStatus('error');
    }
  }

  return (
    <div className={styles.panel}>
      <header>
        <h2>
          <PenLine />
          {t('ai.writingAnalysis.title')}
        </h2>
        <p className="meta">{t('ai.writingAnalysis.description')}</p>
      </header>
      <div className={styles.scope}>
        <SegmentedControl
          label={t('ai.writingAnalysis.scope')}
          value={scope}
          onChange={(chosen) => {
            setScope(chosen);
            setStatus('idle');
          }}
          options={[
            { value: 'chapter', label: t(chapterLabel()), disabled: isRunning || !documentId },
            { value: 'book', label: t('ai.writingAnalysis.wholeBook'), disabled: isRunning || !bookId },
          ]}
        />
        {scope === 'book' && <BookScope title={titleOf(bookId)} count={sources.length} />}
      </div>

      {panel.styleAnalyzerEnabled ? (
        <section>
          <div className={styles.bar}>
            <div>
              <h3>{t('ai.assistant.styleAnalysis')}</h3>
              <AnalyzedWords profile={profile} />
            </div>
            <Button
              size="small"
              icon={Sparkles}
              busy={isRunning}
              disabled={sources.length === 0}
              onClick={() => void analyze()}
            >
              {t('ai.assistant.analyze')}
            </Button>
          </div>
          {status === 'error' && (
            <p role="alert" className={styles.error}>
              {t('ai.assistant.analysisError')}
            </p>
          )}
          <WritingInsightsCard profile={profile} />
        </section>
      ) : (
        <p className={styles.note}>{t('ai.writingAnalysis.styleAnalyzerDisabled')}</p>
      )}

      {panel.showPacing && (
        <PacingCheckPanel
          text={editorPlainText}
          getText={() => writingAnalysisText(sources, { documentId, text: editorPlainText })}
          resetKey={scopeKey()}
          available={sources.length > 0}
        />
      )}
      {panel.grammarCheckEnabled && <GrammarCheckPanel text={editorPlainText} />}
    </div>
  );

  function chapterLabel(): string {
    const isChapter = documents.find(({ id }) => id === documentId)?.type === 'chapter';
    return `ai.writingAnalysis.${isChapter ? 'currentChapter' : 'currentDocument'}`;
  }

  function titleOf(id: string | null): string | undefined {
    return documents.find((document) => document.id === id)?.title;
  }

  /** A key that changes with the analysed documents. Saves of the open one don't count: its text itself is compared. */
  function scopeKey(): string {
    const versionOf = ({ id, updatedAt }: DocumentRecord) => `${id}:${id === documentId ? '' : updatedAt}`;
    return `${scope}:${sources.map(versionOf).join()}`;
  }
}

function BookScope({ title, count }: { title: string | undefined; count: number }) {
  const t = useTranslation();
  return (
    <>
      {title && <p className={styles.book}>{title}</p>}
      <Fold title={t('ai.writingAnalysis.includedDocuments', { count })}>
        <p>{t('ai.writingAnalysis.bookScopeExplanation')}</p>
      </Fold>
    </>
  );
}

function AnalyzedWords({ profile }: { profile: StyleProfileRecord | null }) {
  const { t, dateLocale } = useLocale();
  if (!hasSufficientStyleInsights(profile)) return null;
  const count = profile.wordCount.toLocaleString(dateLocale);
  return (
    <p className="meta number">
      {t('ai.assistant.wordsAnalyzed', { count, tone: profile.tone ?? t('ai.assistant.balanced') })}
    </p>
  );
}
