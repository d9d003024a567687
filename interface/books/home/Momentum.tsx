/*
 * Draws a small bar chart of the last seven days from the writing session, with today's words in a
 * line below. The component keeps no state, so new words appear when the parent draws it again.
 * Bar heights are left to the style sheet, which receives each day's share as a custom property.
 */
import { ChartLine } from 'lucide-react';
import type { CSSProperties } from 'react';
import { useLocale } from '../../i18n';
import type { WritingSession } from '../../journey/history';
import { Button } from '../../ui';
import styles from './DashboardPage.module.css';
import { Widget } from './Widget';

/** The words of the last seven days. */
export function Momentum({ session, onOpenHistory }: { session: WritingSession; onOpenHistory(): void }) {
  const { t, dateLocale } = useLocale();
  const days = session.getSevenDayWordMomentum(dateLocale);
  // The floor of 1 prevents 0 / 0 in a week without words, which would give `NaN` as a share. If
  // the best day has 400 words, a day with 100 gets 0.25.
  const most = Math.max(1, ...days.map(({ count }) => count));
  const today = session.getWordsWrittenToday();
  return (
    <Widget
      title={t('homeWidgets.momentum')}
      icon={ChartLine}
      action={
        <Button tone="plain" size="small" className={styles.history} onClick={onOpenHistory}>
          {t('pages.home.viewWritingHistory')}
        </Button>
      }
    >
      <ol className={styles.week}>
        {days.map(({ dayKey, label, count }) => (
          <li key={dayKey} style={{ '--share': count / most } as CSSProperties}>
            <i />
            <b>
              {count.toLocaleString(dateLocale)}
              <span className="visually-hidden"> {t('pages.home.momentumWords')}</span>
            </b>
            {label}
          </li>
        ))}
      </ol>
      <p className="meta number">
        {today > 0
          ? t('pages.home.wordsWrittenToday', { count: today.toLocaleString(dateLocale) })
          : t('pages.home.noWordsToday')}
      </p>
    </Widget>
  );
}
