/*
 * Draws the state and calls the functions that `useStoryMemory` provides; apart from a reference
 * to the text field it holds nothing. A fact is typed into `draft`, given a category and saved
 * with `remember`; `forget` deletes one by its id. Without a book the form and the checkbox are
 * disabled and a hint says why. The checkbox passes on the author's choice whether the facts go
 * into prompts.
 */
import { Plus, Trash2 } from 'lucide-react';
import { useRef } from 'react';
import { STORY_MEMORY_CATEGORIES } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { Button, Checkbox, IconButton, Select, TextArea } from '../../ui';
import styles from './AssistantPanel.module.css';
import type { StoryMemoryState } from './useStoryMemory';

/**
 * Limits the list, not the count in the header: with 12 facts the header counts 12 and the list
 * shows the first 8. The other four have no delete button here until facts before them are gone.
 */
const MOST_SHOWN = 8;

/** The facts about a book that the author has saved for the AI assistant, and a form to add one. */
export function StoryMemory(memory: StoryMemoryState) {
  const t = useTranslation();
  // `busy` names the one action that is running: 'saving' marks the save button, 'deleting'
  // disables the delete buttons of all facts, not just the one that was pressed.
  const { entries, isLoading, busy, hasBook, draft } = memory;
  const input = useRef<HTMLTextAreaElement>(null);
  // Used for the options of the select and for the saved facts, so a category reads the same in
  // both. Each value in `STORY_MEMORY_CATEGORIES` needs a translation under this key.
  const categoryName = (category: string) => t(`ai.assistant.memoryCategories.${category}`);
  return (
    <section className={styles.section}>
      <header>
        <h3>{t('ai.assistant.memoryTitle')}</h3>
        <span className="meta number">
          {isLoading
            ? t('ai.assistant.memoryLoading')
            : t('ai.assistant.memoryCount', { count: entries.length })}
        </span>
      </header>
      <p className={styles.hint}>{t('ai.assistant.memoryIntro')}</p>
      <TextArea
        ref={input}
        hideLabel
        rows={2}
        label={t('ai.assistant.memoryInputLabel')}
        placeholder={t('ai.assistant.memoryPlaceholder')}
        disabled={!hasBook}
        value={draft}
        onChange={memory.setDraft}
      />
      <div className={styles.remember}>
        <Select
          hideLabel
          label={t('ai.assistant.memoryCategoryLabel')}
          disabled={!hasBook}
          value={memory.category}
          onChange={memory.setCategory}
          options={STORY_MEMORY_CATEGORIES.map((value) => ({ value, label: categoryName(value) }))}
        />
        <Button
          icon={Plus}
          busy={busy === 'saving'}
          disabled={!hasBook || draft.trim() === ''}
          onClick={() => {
            // The button is disabled once the fact is saved, and would lose the focus.
            input.current?.focus();
            // Takes no arguments: the text and category come from the state behind the form, not
            // from the field.
            void memory.remember();
          }}
        >
          {t('ai.assistant.memoryRemember')}
        </Button>
      </div>
      <Checkbox
        label={t('ai.assistant.memoryPromptOptIn')}
        hint={t('ai.assistant.memoryPromptHint')}
        disabled={!hasBook}
        checked={memory.isIncluded}
        onChange={memory.setIncluded}
      />
      {!hasBook && <p className={styles.hint}>{t('ai.assistant.memoryBookRequired')}</p>}
      {entries.length === 0 ? (
        <p className={styles.hint}>{t('ai.assistant.memoryEmpty')}</p>
      ) : (
        <ul className={styles.entries}>
          {entries.slice(0, MOST_SHOWN).map(({ id, category, content }) => (
            <li key={id}>
              <span>
                <small>{categoryName(category)}</small>
                {content}
              </span>
              <IconButton
                size="small"
                icon={Trash2}
                label={t('ai.assistant.memoryDelete')}
                disabled={busy === 'deleting'}
                onClick={() => void memory.forget(id)}
              />
            </li>
          ))}
        </ul>
      )}
    </section>
  );
}
