/*
 * Shows the coach's brief (greeting, score and, if there are any, suggestions) and below it a row
 * for each ready-made question. A click hands the question's id to `send`, which then skips its
 * check for a blank prompt and leaves the author's typed draft alone. The component keeps no state
 * of its own: the brief comes in as a prop, and `isBusy` makes the click handler ignore presses
 * while a request runs.
 */
import { Sparkles } from 'lucide-react';
import { useTranslation } from '../../i18n';
import { List, Row } from '../../ui';
import styles from './AssistantPanel.module.css';
import { send } from './ask';
import type { StatsJourneyBrief } from './coachAdvice';
import type { SectionProps } from './section';
import type { StatsJourneyQuickPrompt } from './taskPrompts';

/**
 * The id is what `send` receives and what keys the row; the label is a translation key, looked up
 * at drawing time so that it follows the language. The rows appear in this order.
 */
const QUICK_PROMPTS: [StatsJourneyQuickPrompt, label: string][] = [
  ['explainStats', 'ai.assistant.statsJourneyExplainStats'],
  ['focusNext', 'ai.assistant.statsJourneyFocusNext'],
  ['journeyPace', 'ai.assistant.statsJourneyPace'],
];

/** The writing coach: today's score, suggestions, and three ready-made questions. */
export function Coach({
  assistant,
  state: { isBusy },
  brief: { greeting, score, suggestions },
}: Omit<SectionProps, 'context'> & { brief: StatsJourneyBrief }) {
  const t = useTranslation();
  return (
    <>
      <section className={styles.section}>
        <h3>{greeting}</h3>
        <p className={styles.score}>
          {t('ai.assistant.statsJourneyWritingScore')}
          <strong className="number">{t('ai.assistant.statsJourneyScoreOutOf', { score })}</strong>
        </p>
        {suggestions.length > 0 && (
          <div className={styles.suggestions}>
            <h4>{t('ai.assistant.statsJourneySuggestions')}</h4>
            <ul>
              {suggestions.map((suggestion) => (
                <li key={suggestion}>{suggestion}</li>
              ))}
            </ul>
          </div>
        )}
      </section>
      <List className={styles.rows}>
        {QUICK_PROMPTS.map(([id, label]) => (
          <Row
            key={id}
            icon={Sparkles}
            // Not `disabled`: the button that was clicked would lose the focus.
            button={{ 'aria-disabled': isBusy }}
            onClick={() => isBusy || void send(assistant, id)}
          >
            {t(label)}
          </Row>
        ))}
      </List>
    </>
  );
}
