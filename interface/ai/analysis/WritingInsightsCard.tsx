import type { StyleProfileRecord } from '../../../shared/records';
import { useLocale } from '../../i18n';
import { Card, Chip, Fold } from '../../ui';
import styles from './WritingAnalysisPanel.module.css';

const MIN_STYLE_INSIGHT_WORDS = 50;

/** Whether the style profile was made from enough words: statistics of a few sentences mean nothing. */
export const hasSufficientStyleInsights = (
  profile: StyleProfileRecord | null,
): profile is StyleProfileRecord => profile !== null && profile.wordCount >= MIN_STYLE_INSIGHT_WORDS;

/** The results of the style analysis, with explanations. */
export function WritingInsightsCard({ profile }: { profile: StyleProfileRecord | null }) {
  const { t, dateLocale } = useLocale();
  const isSufficient = hasSufficientStyleInsights(profile);
  const phrases = isSufficient ? profile.commonPhrases.slice(0, 2) : [];
  const words = isSufficient ? profile.overusedWords.slice(0, 4) : [];
  const hasRecurrence = phrases.length > 0 || words.length > 0;
  const number = (value: number, digits = 0) =>
    value.toLocaleString(dateLocale, {
      minimumFractionDigits: digits,
      maximumFractionDigits: digits,
    });

  return (
    <Card className={styles.insights}>
      <h4>{t('ai.insights.styleTitle')}</h4>
      {isSufficient ? (
        <dl className={styles.figures}>
          <div>
            <dt>{t('ai.insights.avgSentence')}</dt>
            <dd>{number(profile.averageSentenceLength, 1)}</dd>
          </div>
          <div>
            <dt>{t('ai.insights.sentences')}</dt>
            <dd>{number(profile.sentenceCount)}</dd>
          </div>
          <div>
            <dt>{t('ai.insights.paragraphs')}</dt>
            <dd>{number(profile.paragraphCount)}</dd>
          </div>
        </dl>
      ) : (
        <p className={styles.note}>{t('ai.insights.emptyWriting')}</p>
      )}
      {hasRecurrence && (
        <div className={styles.recurring}>
          <p className="meta">{t('ai.insights.overusedLabel')}</p>
          {phrases.length > 0 && <p>{t('ai.insights.commonPhrases', { value: phrases.join(', ') })}</p>}
          {words.length > 0 && (
            <div className={styles.words}>
              {words.map((word) => (
                <Chip key={word}>{word}</Chip>
              ))}
            </div>
          )}
        </div>
      )}
      <div>
        {isSufficient && (
          <Fold title={t('ai.insights.methodology')}>
            <p>{t('ai.insights.measurementExplanation')}</p>
            {hasRecurrence && <p>{t('ai.insights.repetitionExplanation')}</p>}
          </Fold>
        )}
        <Fold title={t('ai.insights.englishAnalysis')}>
          <p>{t('ai.insights.languageLimit')}</p>
        </Fold>
      </div>
    </Card>
  );
}
