import { CircleAlert, CircleCheck } from 'lucide-react';
import { useTranslation } from '../../i18n';
import { classes, getIssueSeverityClasses } from '../../ui';
import { useTheme } from '../../ui/theme/ThemeProvider';
import type { GrammarIssue } from './grammar';
import type { PacingIssue } from './pacing';
import styles from './WritingAnalysisPanel.module.css';

type Issue = PacingIssue | GrammarIssue;

const COUNTS = { error: 'errors', warning: 'warnings', suggestion: 'suggestions' };

export function IssueCounts({ group, issues }: { group: 'grammar' | 'pacing'; issues: readonly Issue[] }) {
  const t = useTranslation();
  return (
    <p className={classes('meta number', styles.counts)}>
      {Object.entries(COUNTS).map(([severity, label]) => {
        const count = issues.filter((issue) => issue.severity === severity).length;
        return count > 0 && <span key={severity}>{t(`ai.${group}.${label}`, { count })}</span>;
      })}
    </p>
  );
}

interface IssueListProps<Found extends Issue> {
  issues: readonly Found[];
  /** The severity that is shown with a warning icon. */
  alarm: Found['severity'];
  messageOf(issue: Found): string;
  explanationOf?(issue: Found): string;
}

export function IssueList<Found extends Issue>({ issues, ...list }: IssueListProps<Found>) {
  const t = useTranslation();
  const isLight = useTheme().resolved === 'light';
  return (
    <ul className={styles.issues}>
      {issues.map((issue) => {
        const { id, severity, excerpt } = issue;
        const Icon = severity === list.alarm ? CircleAlert : CircleCheck;
        const suggestion = 'suggestion' in issue && issue.suggestion;
        return (
          <li key={id} className={classes(getIssueSeverityClasses(severity, isLight), styles.issue)}>
            <Icon />
            <div>
              <p className={styles.message}>{list.messageOf(issue)}</p>
              {list.explanationOf && <p>{list.explanationOf(issue)}</p>}
              <p className={styles.excerpt}>"{excerpt || <Blank />}"</p>
              {suggestion && (
                <p>
                  {t('ai.grammar.trySuggestion', { suggestion })}
                  {suggestion === ' ' && <Blank />}
                </p>
              )}
            </div>
          </li>
        );
      })}
    </ul>
  );
}

/** A visible mark in place of a space, drawn with CSS. */
const Blank = () => <i className={styles.blank} />;
