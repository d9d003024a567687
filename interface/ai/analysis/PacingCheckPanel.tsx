import { Timer } from 'lucide-react';
import { useState } from 'react';
import { getPaceIssueMessage, useTranslation } from '../../i18n';
import { Button, StatusCallout } from '../../ui';
import { IssueCounts, IssueList } from './IssueList';
import { checkPacing, type PacingIssue } from './pacing';
import styles from './WritingAnalysisPanel.module.css';

interface PacingCheckPanelProps {
  /** The text of the open document. When it changes, the issues disappear. */
  text: string;
  /** Returns the text to check: that of the open document or the whole book. */
  getText(): string;
  /** Changes when any other checked document does: then the issues disappear too. */
  resetKey: string;
  available: boolean;
}

interface CheckResult {
  issues: PacingIssue[];
  text: string;
  resetKey: string;
}

export function PacingCheckPanel({ text, getText, resetKey, available }: PacingCheckPanelProps) {
  const t = useTranslation();
  const [result, setResult] = useState<CheckResult | null>(null);
  const isCurrent = result?.resetKey === resetKey && result.text === text;
  return (
    <section>
      <div className={styles.bar}>
        <h3>
          <Timer />
          {t('ai.pacing.title')}
        </h3>
        <Button
          size="small"
          disabled={!available}
          onClick={() => setResult({ issues: checkPacing(getText()), text, resetKey })}
        >
          {t('ai.pacing.runCheck')}
        </Button>
      </div>
      {isCurrent && result.issues.length === 0 && (
        <StatusCallout compact>{t('ai.pacing.noIssues')}</StatusCallout>
      )}
      {isCurrent && result.issues.length > 0 && (
        <>
          <IssueCounts group="pacing" issues={result.issues} />
          <IssueList
            issues={result.issues}
            alarm="warning"
            messageOf={(issue) => getPaceIssueMessage(issue, t)}
            explanationOf={({ messageKey }) => t(`ai.pacing.explanations.${messageKey}`)}
          />
        </>
      )}
    </section>
  );
}
