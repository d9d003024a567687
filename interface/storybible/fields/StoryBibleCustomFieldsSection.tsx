import { Plus, Trash2 } from 'lucide-react';
import { type Ref, useState } from 'react';
import { useTranslation } from '../../i18n';
import { useDraft } from '../../session/drafts';
import { ask } from '../../session/questions';
import { useUnsavedField } from '../../session/useUnsavedField';
import { Button, IconButton, Select, TextField } from '../../ui';
import {
  type CustomFieldDef,
  MAX_FIELDS,
  readStoryBibleCustomFieldDefinitions,
  saveStoryBibleCustomFieldDefinitions,
} from './customFieldStore';
import styles from './fields.module.css';
import { StoryBibleCollapsibleSection } from './StoryBibleCollapsibleSection';

interface StoryBibleCustomFieldsSectionProps {
  projectId: string;
  scope: 'character' | 'location';
  /** The values by field id. Entries that belong to no field are kept unchanged. */
  values: Record<string, unknown>;
  /** Gets a new object with all values. */
  onChange(values: Record<string, unknown>): void;
  onBlur?(): void;
}

/** The custom fields of the project's characters or locations, with a form for their definitions. */
export function StoryBibleCustomFieldsSection({
  projectId,
  scope,
  values,
  onChange,
  onBlur,
}: StoryBibleCustomFieldsSectionProps) {
  const t = useTranslation();
  const [definitions, setDefinitions] = useState(() => readStoryBibleCustomFieldDefinitions(projectId));
  const [isManaging, setManaging] = useState(false);
  // Changed definitions are kept as a draft, because saving or cancelling the record unmounts this section.
  const [edited, setEdited] = useDraft(`custom fields ${projectId}`);
  const draft: CustomFieldDef[] | null = edited ? JSON.parse(edited) : isManaging ? definitions : null;
  const close = () => {
    setManaging(false);
    setEdited(null);
  };
  const applicable = definitions.filter(({ appliesTo }) => appliesTo === scope || appliesTo === 'both');
  const isChanged = edited !== null && edited !== JSON.stringify(definitions);
  const saveButton = useUnsavedField<HTMLButtonElement>(isChanged, false, close);
  const isFilled = Object.values(values).some((value) => String(value ?? '').trim() !== '');

  const save = async (changed: CustomFieldDef[]) => {
    const removed = definitions.filter(({ id }) => !changed.some((kept) => kept.id === id));
    const names = removed.map(({ label }) => label).join(', ');
    // Asks first: texts in a removed field can't be edited any more, not even by adding a field of the same name.
    const question = t('storyBible.customFields.removeConfirm', { names });
    if (names && !(await ask(question, t('book.covers.remove')))) return;
    try {
      setDefinitions(saveStoryBibleCustomFieldDefinitions(projectId, changed));
      close();
    } catch {
      // The storage is full: the form stays open with what was typed.
    }
  };

  return (
    <StoryBibleCollapsibleSection
      title={t('storyBible.sections.customProjectFields')}
      empty={applicable.length === 0 && !isFilled && !draft}
    >
      <div className={styles.customHead}>
        <p>{t('storyBible.customFields.description')}</p>
        <Button size="small" aria-expanded={draft !== null} onClick={draft ? close : () => setManaging(true)}>
          {t(draft ? 'common.cancel' : 'storyBible.customFields.manageFields')}
        </Button>
      </div>
      {draft && (
        <Definitions
          {...{ scope, draft, saveButton }}
          onChange={(changed) => setEdited(JSON.stringify(changed))}
          onSave={() => void save(draft)}
        />
      )}
      {applicable.length > 0 ? (
        <div className={styles.columns}>
          {applicable.map(({ id, label }) => (
            <TextField
              key={id}
              label={label}
              value={String(values[id] ?? '')}
              onChange={(text) => onChange({ ...values, [id]: text })}
              onBlur={onBlur}
            />
          ))}
        </div>
      ) : (
        <p className={styles.hint}>{t('storyBible.customFields.empty')}</p>
      )}
    </StoryBibleCollapsibleSection>
  );
}

function Definitions({
  scope,
  draft,
  saveButton,
  onChange,
  onSave,
}: {
  scope: 'character' | 'location';
  draft: CustomFieldDef[];
  saveButton: Ref<HTMLButtonElement>;
  onChange(draft: CustomFieldDef[]): void;
  onSave(): void;
}) {
  const t = useTranslation();
  const change = (changed: CustomFieldDef) =>
    onChange(draft.map((definition) => (definition.id === changed.id ? changed : definition)));
  const targets = [
    { value: 'character', label: t('storyBible.customFields.appliesCharacter') },
    { value: 'location', label: t('storyBible.customFields.appliesLocation') },
    { value: 'both', label: t('storyBible.customFields.appliesBoth') },
  ] as const;
  return (
    <div className={styles.definitions}>
      {draft.map((definition) => (
        <div key={definition.id}>
          <TextField
            hideLabel
            label={t('storyBible.customFields.fieldLabel')}
            placeholder={t('storyBible.customFields.fieldLabel')}
            value={definition.label}
            onChange={(label) => change({ ...definition, label })}
          />
          <Select
            hideLabel
            label={definition.label || t('storyBible.customFields.fieldLabel')}
            value={definition.appliesTo}
            options={targets}
            onChange={(appliesTo) => change({ ...definition, appliesTo })}
          />
          <IconButton
            icon={Trash2}
            label={t('storyBible.customFields.removeField')}
            onClick={() => onChange(draft.filter(({ id }) => id !== definition.id))}
          />
        </div>
      ))}
      <footer>
        {draft.length < MAX_FIELDS && (
          <Button
            size="small"
            icon={Plus}
            onClick={() => onChange([...draft, { id: crypto.randomUUID(), label: '', appliesTo: scope }])}
          >
            {t('storyBible.customFields.addField')}
          </Button>
        )}
        <Button ref={saveButton} size="small" onClick={onSave}>
          {t('storyBible.customFields.saveDefinitions')}
        </Button>
      </footer>
    </div>
  );
}
