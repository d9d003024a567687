import { Timer } from 'lucide-react';
import { useState } from 'react';
import { getPaceIssueMessage, useTranslation } from '../../i18n';
import { Button, StatusCallout } from '../../ui';
import { IssueCounts, IssueList } from './IssueList';
import { checkPacing, type PacingIssue } from './pacing';
import type { LiveText } from './scope';
import styles from './WritingAnalysisPanel.module.css';

interface PacingCheckPanelProps {
  /** The open text; what was found goes when it changes. */
  text: string;
  /** The same text, without the moment by which `text` is late. */
  readLive(): LiveText | null;
  getText(live: LiveText | null): string;
  /** Changes with everything else that the check reads. */
  resetKey: string;
  available?: boolean;
  onShow(issue: PacingIssue, live: LiveText | null): void;
}

interface Found {
  issues: PacingIssue[];
  live: LiveText | null;
  text: string;
  resetKey: string;
}

export function PacingCheckPanel(panel: PacingCheckPanelProps) {
  const { text, resetKey, available = true } = panel;
  const t = useTranslation();
  const [found, setFound] = useState<Found | null>(null);
  const isCurrent = found?.resetKey === resetKey && (text === found.text || text === found.live?.text);

  function run() {
    const live = panel.readLive();
    setFound({ issues: checkPacing(panel.getText(live)), live, text, resetKey });
  }

  return (
    <section>
      <div className={styles.bar}>
        <h3>
          <Timer />
          {t('ai.pacing.title')}
        </h3>
        <Button size="small" disabled={!available} onClick={run}>
          {t('ai.pacing.runCheck')}
        </Button>
      </div>
      {isCurrent && found.issues.length === 0 && (
        <StatusCallout compact>{t('ai.pacing.noIssues')}</StatusCallout>
      )}
      {isCurrent && found.issues.length > 0 && (
        <>
          <IssueCounts group="pacing" issues={found.issues} />
          <IssueList
            issues={found.issues}
            alarm="warning"
            messageOf={(issue) => getPaceIssueMessage(issue, t)}
            explanationOf={({ messageKey }) => t(`ai.pacing.explanations.${messageKey}`)}
            onShow={(issue) => panel.onShow(issue, found.live)}
          />
        </>
      )}
    </section>
  );
}
