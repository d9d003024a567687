/*
 * Follows up on an answer that `insertAnswer` has put into the text. That function sets both parts
 * of the state read here: `inserted` for whatever was inserted, and `hasInsertedContinuation` when
 * the answer was a continuation of the scene. The first section quotes the draft, the second
 * offers lengths for going on. Picking a length calls `continueScene`, whose result is a new
 * answer that must again be inserted, so the cycle can repeat.
 */
import { Sparkles } from 'lucide-react';
import { useLocale, useTranslation } from '../../i18n';
import { List, Row, reveal } from '../../ui';
import type { ContinueSceneMode } from '../prompts';
import styles from './AssistantPanel.module.css';
import { continueScene } from './actions';
import { canContinueScene, offersBookScope } from './requestContext';
import type { SectionProps } from './section';

/**
 * An entry sets either a word target or a mode, not both. Everything except the label is passed
 * through `continueScene` into the prompt, so a field added here reaches the prompt builder as
 * well.
 */
const LENGTHS: { label: string; targetWords?: number; mode?: ContinueSceneMode }[] = [
  { label: 'ai.assistant.continueWords1500', targetWords: 1500 },
  { label: 'ai.assistant.continueWords3000', targetWords: 3000 },
  { label: 'ai.assistant.continueWords5000', targetWords: 5000 },
  { label: 'ai.assistant.continueCompleteChapter', mode: 'complete-chapter' },
  { label: 'ai.assistant.continueCompleteBook', mode: 'complete-book' },
];

/** Shows the draft that was inserted into the text, and offers longer continuations of the scene. */
export function Continuations({ assistant, state, context }: SectionProps) {
  const t = useTranslation();
  const { dateLocale } = useLocale();
  const { inserted, hasInsertedContinuation, isBusy, editorScope } = state;
  // Both tests are needed, because `editorScope` is kept in the state and can still say 'book'
  // when the context does not offer that choice. If either fails, 'complete-book' is filtered out
  // and four of the five rows remain.
  const offersBook = offersBookScope(context) && editorScope === 'book';
  return (
    <>
      {inserted && (
        <section ref={reveal} className={styles.section}>
          <h3>{t('ai.assistant.insertedDraftTitle')}</h3>
          <p className={styles.hint}>
            {t('ai.assistant.insertedDraftMeta', { count: inserted.wordCount.toLocaleString(dateLocale) })}
          </p>
          <blockquote className={styles.quote}>{inserted.text}</blockquote>
        </section>
      )}
      {hasInsertedContinuation && canContinueScene(context) && (
        <section ref={reveal} className={styles.section}>
          <h3>{t('ai.assistant.continueSceneReady')}</h3>
          <p className={styles.hint}>{t('ai.assistant.continueSceneReadyHint')}</p>
          <List className={styles.rows}>
            {LENGTHS.filter(({ mode }) => offersBook || mode !== 'complete-book').map(
              ({ label, ...length }) => (
                <Row
                  key={label}
                  icon={Sparkles}
                  disabled={isBusy}
                  onClick={() => void continueScene(assistant, length)}
                >
                  {t(label)}
                </Row>
              ),
            )}
          </List>
        </section>
      )}
    </>
  );
}
