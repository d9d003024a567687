import { Sparkles } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { getManuscriptDocumentIds } from '../../../shared/books/bookStory';
import type {
  CharacterRecord,
  DocumentRecord,
  LocationRecord,
  MediaAssetRecord,
} from '../../../shared/records';
import { EntityRichFieldNotice } from '../../editor/richField/EntityRichFieldNotice';
import { useEntityRichField } from '../../editor/richField/useEntityRichField';
import { useTranslation } from '../../i18n';
import { tagAssignmentsBusy } from '../../session/navigation/leaveSlots';
import { useHeldWindow } from '../../session/navigation/useHeldWindow';
import { Button, Dialog, StatusCallout, TextArea, TextField } from '../../ui';
import {
  BookSelect,
  CharacterExtendedFieldsSection,
  ColorSwatches,
  StatusSelect,
  StoryBibleCollapsibleSection,
  StoryBiblePortraitPicker,
  storyBibleFieldLabel,
} from '../fields';
import { TagAssignmentField } from '../tags';
import { BiographyField } from './BiographyField';
import {
  type CharacterForm,
  characterSaveFailure,
  createCharacterForm,
  persistCharacterForm,
  validateCharacterForm,
} from './characterForm';
import styles from './dialog.module.css';
import { buildCharacterSketchPrompt } from './sketchPrompt';

interface CharacterDialogProps {
  projectId: string;
  /** The book that the page shows; null for a character of all books. */
  defaultBookId: string | null;
  books: readonly DocumentRecord[];
  documents: readonly DocumentRecord[];
  locations: readonly LocationRecord[];
  mediaAssets: readonly MediaAssetRecord[];
  allCharacters: readonly CharacterRecord[];
  aiEnabled: boolean;
  onClose(): void;
  onSaved(character: CharacterRecord): void;
}

/** Makes a new character. */
export function CharacterDialog({
  projectId,
  defaultBookId,
  books,
  documents,
  locations,
  mediaAssets,
  allCharacters,
  aiEnabled,
  onClose,
  onSaved,
}: CharacterDialogProps) {
  const t = useTranslation();
  const text = (key: string) => t(`storyBible.characters.${key}`);
  const [blank] = useState(() => createCharacterForm(defaultBookId));
  const [form, setForm] = useState(blank);
  const [isSaving, setSaving] = useState(false);
  const [error, setError] = useState('');
  const nameField = useRef<HTMLInputElement>(null);
  const biography = useEntityRichField(
    { entityType: 'character', fieldKey: 'biography', entityId: null, projectId, manuscriptId: null },
    '',
  );
  const update = <Field extends keyof CharacterForm>(field: Field, value: CharacterForm[Field]) =>
    setForm((before) => ({ ...before, [field]: value }));
  const sketch = useSketch((written) => {
    biography.setPlain(written);
    update('biography', written);
  }, setError);
  const isBusy = isSaving || biography.saving;
  useHeldWindow(isBusy || form !== blank, () => setError(text('saveBeforeClosing')));

  async function save() {
    if (isBusy || tagAssignmentsBusy()) return;
    const problem = validateCharacterForm(form, allCharacters);
    if (problem) {
      setError(t(problem.key, problem.values));
      nameField.current?.focus();
      return;
    }
    setSaving(true);
    setError('');
    try {
      const failure = text('couldNotSave');
      const saved = await biography.save(
        (richField) => persistCharacterForm(projectId, form, undefined, richField, failure),
        ({ character }) => character,
      );
      if (!saved) throw new Error(failure);
      onSaved(saved.character);
    } catch (failure) {
      setError(characterSaveFailure(failure, t));
    }
    setSaving(false);
  }

  const offered = useMemo(() => {
    const inBook = new Set(form.manuscriptId ? getManuscriptDocumentIds(form.manuscriptId, documents) : []);
    return {
      documents: documents.filter(({ id }) => inBook.has(id)),
      locations: locations.filter(({ manuscriptId }) => (manuscriptId ?? '') === form.manuscriptId),
    };
  }, [form.manuscriptId, documents, locations]);

  const area = (field: 'appearance' | 'personality' | 'goals' | 'fears' | 'flaws' | 'arc' | 'povNotes') => (
    <TextArea
      key={field}
      label={t(storyBibleFieldLabel(field))}
      placeholder={text(`${field}Placeholder`)}
      value={form[field]}
      onChange={(value) => update(field, value)}
    />
  );

  return (
    <Dialog
      title={text('addTitle')}
      line={text('dialogDescription')}
      size="form"
      layer="character-dialog"
      closesOutside
      filled={form !== blank}
      onClose={isBusy ? undefined : onClose}
      actions={
        <>
          <Button tone="plain" size="large" disabled={isBusy} onClick={onClose}>
            {t('common.cancel')}
          </Button>
          <Button
            tone="accent"
            size="large"
            disabled={isBusy || biography.disabled}
            onClick={() => void save()}
          >
            {t(isSaving ? 'common.saving' : 'common.save')}
          </Button>
        </>
      }
    >
      <fieldset disabled={isBusy} className={styles.form}>
        <TagAssignmentField
          owner={{ projectId, entityType: 'character', entityId: null }}
          value={form.tagEdit}
          onChange={(edit) => update('tagEdit', edit ?? undefined)}
          disabled={isBusy}
        />
        <section className={styles.group}>
          <h3>{text('basicInformation')}</h3>
          <div className={styles.basic}>
            <StoryBiblePortraitPicker
              {...{ projectId, mediaAssets }}
              label={text('portraitLabel')}
              name={form.name || text('untitled')}
              color={form.color}
              mediaId={form.portraitMediaId}
              onChange={(id) => update('portraitMediaId', id ?? '')}
            />
            <div className={styles.pair}>
              <TextField
                ref={nameField}
                autoFocus
                label={t('storyBible.shared.name')}
                value={form.name}
                onChange={(name) => update('name', name)}
                className={styles.wide}
              />
              <StatusSelect list="role" value={form.role} onChange={(role) => update('role', role)} />
              <StatusSelect
                list="storyStatus"
                value={form.storyStatus}
                onChange={(status) => update('storyStatus', status)}
              />
              <BookSelect
                label={text('scopeLabel')}
                documents={books}
                value={form.manuscriptId}
                onChange={(id) => update('manuscriptId', id)}
                className={styles.wide}
              />
              <div className={styles.wide}>
                <ColorSwatches value={form.color} onChange={(color) => update('color', color)} />
              </div>
            </div>
          </div>
        </section>
        <section className={styles.group}>
          <h3>{text('storyInformation')}</h3>
          <TextArea
            label={t('storyBible.shared.description')}
            placeholder={text('descriptionPlaceholder')}
            value={form.description}
            onChange={(description) => update('description', description)}
          />
          <TextField
            label={t('storyBible.fields.aliases')}
            placeholder={text('aliasesPlaceholder')}
            value={form.aliases}
            onChange={(aliases) => update('aliases', aliases)}
          />
          <div className={styles.pair}>{(['appearance', 'personality'] as const).map(area)}</div>
          <div className={styles.biography}>
            <span>{t('storyBible.fields.biography')}</span>
            <BiographyField
              toolbarAlwaysVisible
              undoable
              label={t('storyBible.fields.biography')}
              placeholder={text('biographyPlaceholder')}
              value={biography.value}
              inputFormat={biography.inputFormat}
              disabled={biography.disabled || isBusy}
              onChange={(html) => {
                biography.update(html);
                update('biography', biography.project(html));
              }}
            />
            <EntityRichFieldNotice {...biography} onConfirm={biography.setConfirmed} />
          </div>
          {aiEnabled && (
            <Button
              icon={Sparkles}
              busy={sketch.isRunning}
              onClick={() => void sketch.ask(buildCharacterSketchPrompt(form))}
              className={styles.sketch}
            >
              {text(sketch.isRunning ? 'generatingSketch' : 'aiSketch')}
            </Button>
          )}
        </section>
        <StoryBibleCollapsibleSection title={text('additionalDetails')} defaultOpen={false}>
          <div className={styles.pair}>{(['goals', 'fears', 'flaws', 'arc'] as const).map(area)}</div>
          {area('povNotes')}
          <CharacterExtendedFieldsSection
            {...{ form, projectId }}
            {...offered}
            updateField={(field, value) => update(field as keyof CharacterForm, value as never)}
          />
        </StoryBibleCollapsibleSection>
      </fieldset>
      {error && (
        <div className={styles.error}>
          <StatusCallout variant="error">{error}</StatusCallout>
        </div>
      )}
    </Dialog>
  );
}

/** An answer that comes after the dialog was closed belongs to nobody: another character may be in the making. */
function useSketch(onWritten: (text: string) => void, onError: (message: string) => void) {
  const t = useTranslation();
  const [isRunning, setRunning] = useState(false);
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  async function ask(prompt: string) {
    setRunning(true);
    onError('');
    let problem = '';
    let written = '';
    try {
      const answer = await window.lorewick.ai.generateText({ prompt });
      written = answer.text.trim();
      if (!written) problem = 'emptyAiResponse';
    } catch {
      problem = 'couldNotGenerateSketch';
    }
    if (!isOpen.current) return;
    setRunning(false);
    if (problem) onError(t(`storyBible.characters.${problem}`));
    else onWritten(written);
  }
  return { isRunning, ask };
}
