import { Sparkles } from 'lucide-react';
import { useEffect, useState } from 'react';
import { getEditorDocumentText } from '../../editor/document/wordCount';
import { getGrammarIssueMessage, useTranslation } from '../../i18n';
import { Button, StatusCallout } from '../../ui';
import { useToast } from '../../ui/toasts';
import { checkGrammar, type GrammarIssue } from './grammar';
import { IssueCounts, IssueList } from './IssueList';
import { editorOf, type FollowedIssues, followIssues, isMendable } from './openText';
import styles from './WritingAnalysisPanel.module.css';

interface Found {
  issues: GrammarIssue[];
  text: string;
  /** Null while the text is not open: it can be read then, but not led to. */
  places: FollowedIssues | null;
}

/** Checks the open document. What was found stays until the next check, also while the author writes. */
export function GrammarCheckPanel({ text, documentId }: { text: string; documentId: string | null }) {
  const t = useTranslation();
  const { showToast } = useToast();
  const [found, setFound] = useState<Found | null>(null);
  useEffect(() => () => found?.places?.leave(), [found]);

  function run() {
    const editor = editorOf(documentId);
    const checked = editor ? getEditorDocumentText(editor.state.doc) : text;
    const issues = checkGrammar(checked);
    setFound({ issues, text: checked, places: editor && followIssues(editor, issues) });
  }
  const sayChanged = () =>
    showToast(t('ai.grammar.textChanged'), 'info', { dedupeKey: 'ai.grammar.textChanged' });

  return (
    <section>
      <p className={styles.note}>{t('ai.writingAnalysis.grammarScope')}</p>
      <div className={styles.bar}>
        <h3>
          <Sparkles />
          {t('ai.grammar.title')}
        </h3>
        <Button size="small" disabled={text.trim() === ''} onClick={run}>
          {t('ai.grammar.runCheck')}
        </Button>
      </div>
      {!found && <p className={styles.note}>{t('ai.grammar.idleDescription')}</p>}
      {found?.issues.length === 0 && <StatusCallout compact>{t('ai.grammar.noIssues')}</StatusCallout>}
      {found && found.issues.length > 0 && (
        <>
          <IssueCounts group="grammar" issues={found.issues} />
          <IssueList
            issues={found.issues}
            alarm="error"
            messageOf={(issue) => getGrammarIssueMessage(issue, t)}
            onShow={(issue) => found.places?.show(issue) || sayChanged()}
            canMend={(issue) => found.places !== null && isMendable(issue, found.text)}
            // The list is made anew: a mended passage may have been part of another finding.
            onMend={(issue) => (found.places?.mend(issue) ? run() : sayChanged())}
          />
        </>
      )}
    </section>
  );
}
