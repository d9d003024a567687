import { Sparkles } from 'lucide-react';
import { useState } from 'react';
import { getGrammarIssueMessage, useTranslation } from '../../i18n';
import { Button, StatusCallout } from '../../ui';
import { checkGrammar, type GrammarIssue } from './grammar';
import { IssueCounts, IssueList } from './IssueList';
import styles from './WritingAnalysisPanel.module.css';

/** Checks the grammar of the open document. The issues stay when its text changes. */
export function GrammarCheckPanel({ text }: { text: string }) {
  const t = useTranslation();
  const [issues, setIssues] = useState<GrammarIssue[] | null>(null);
  return (
    <section>
      <p className={styles.note}>{t('ai.writingAnalysis.grammarScope')}</p>
      <div className={styles.bar}>
        <h3>
          <Sparkles />
          {t('ai.grammar.title')}
        </h3>
        <Button size="small" disabled={text.trim() === ''} onClick={() => setIssues(checkGrammar(text))}>
          {t('ai.grammar.runCheck')}
        </Button>
      </div>
      {!issues && <p className={styles.note}>{t('ai.grammar.idleDescription')}</p>}
      {issues?.length === 0 && <StatusCallout compact>{t('ai.grammar.noIssues')}</StatusCallout>}
      {issues && issues.length > 0 && (
        <>
          <IssueCounts group="grammar" issues={issues} />
          <IssueList issues={issues} alarm="error" messageOf={(issue) => getGrammarIssueMessage(issue, t)} />
        </>
      )}
    </section>
  );
}
