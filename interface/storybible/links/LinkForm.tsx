import { useRef, useState } from 'react';
import {
  type DocumentRecord,
  LINK_ENTITY_TYPES,
  LINK_RELATIONS,
  type LinkCreateInput,
  type LinkEntityType,
  type LinkRecord,
  type LinkRelation,
} from '../../../shared/records';
import { getLocalizedDocumentTypeLabel, type Translator, useTranslation } from '../../i18n';
import { useDraft } from '../../session/drafts';
import { changeLinks, type StoryRecords } from '../../session/storyLists';
import { useUnsavedField } from '../../session/useUnsavedField';
import { Button, Select, TextField } from '../../ui';
import type { LinksPanelProps } from './LinksPanel';
import styles from './links.module.css';
import { type StoryBibleTargetOption, StoryBibleTargetPicker } from './StoryBibleTargetPicker';
import { linkTypeLabel, storyKinds } from './storyKinds';
import { type LinkTargets, otherEnd } from './useLinkTargets';

interface LinkFormProps {
  panel: LinksPanelProps;
  targets: LinkTargets;
  links: readonly LinkRecord[];
  /** The books whose items may be linked. */
  bookScopes: readonly (string | null)[];
  /** Called when a link was added, or the author has cancelled. */
  onClose(): void;
}

/** The form that adds a link: record, relation and label. */
export function LinkForm({ panel, targets, links, bookScopes, onClose }: LinkFormProps) {
  const t = useTranslation();
  const [targetType, setTargetType] = useState<LinkEntityType>('document');
  const [targetId, setTargetId] = useState('');
  const [relation, setRelation] = useState<LinkRelation>('related');
  // The label is kept as a draft, because the form is unmounted when its view hides the links, as focus mode does.
  const [draft, setLabel] = useDraft(`link ${panel.entityId}`);
  const label = draft ?? '';
  const [isSaving, setSaving] = useState(false);
  const [error, setError] = useState('');
  const labelField = useUnsavedField(label.trim() !== '', isSaving, () => setLabel(null));
  const isRunning = useRef(false); // a ref, because a second click can come before a new state is rendered

  const close = () => {
    setLabel(null);
    onClose();
  };
  const add = async () => {
    if (!targetId || isRunning.current) return;
    isRunning.current = true;
    setSaving(true);
    setError('');
    const input = {
      projectId: panel.workspaceProjectId,
      sourceType: panel.entityType,
      sourceId: panel.entityId,
      targetType,
      targetId,
      relation,
      label: label.trim() || null,
    };
    try {
      const link = await changeLinks(input.projectId, window.lorewick.links.create(input));
      if (isNewLink(link, input, links)) close();
      else setError(t('common.couldNotSave'));
    } catch {
      setError(t('links.createFailed'));
    }
    isRunning.current = false;
    setSaving(false);
  };

  return (
    <form
      className={styles.form}
      onSubmit={(event) => {
        event.preventDefault();
        void add();
      }}
    >
      <div>
        <Select
          hideLabel
          label={t('links.link')}
          value={targetType}
          disabled={isSaving}
          options={LINK_ENTITY_TYPES.map((type) => ({ value: type, label: t(linkTypeLabel(type)) }))}
          onChange={(type) => {
            setTargetType(type);
            setTargetId('');
          }}
        />
        <Select
          hideLabel
          label={t('links.relations.related')}
          value={relation}
          disabled={isSaving}
          options={LINK_RELATIONS.map((value) => ({ value, label: t(`links.relations.${value}`) }))}
          onChange={setRelation}
        />
      </div>
      <StoryBibleTargetPicker
        options={targetOptions(targetType, { panel, targets, links, bookScopes }, t)}
        value={targetId}
        disabled={isSaving}
        onChange={setTargetId}
        placeholder={t('links.searchTarget')}
      />
      <TextField
        ref={labelField}
        hideLabel
        label={t('links.optionalLabel')}
        placeholder={t('links.optionalLabel')}
        value={label}
        disabled={isSaving}
        onChange={setLabel}
      />
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
      <footer>
        <Button tone="plain" disabled={isSaving} onClick={close}>
          {t('links.cancel')}
        </Button>
        <Button type="submit" busy={isSaving} disabled={!targetId}>
          {t(panel.creationOnly ? 'storyBible.entity.addConnection' : 'links.addLink')}
        </Button>
      </footer>
    </form>
  );
}

/** The host doesn't link two records twice: if they are linked already, it returns that link unchanged. */
function isNewLink(link: LinkRecord, input: LinkCreateInput, links: readonly LinkRecord[]): boolean {
  const asked = ['sourceType', 'sourceId', 'targetType', 'targetId', 'relation', 'label'] as const;
  return !links.some(({ id }) => id === link.id) && asked.every((field) => link[field] === input[field]);
}

function targetOptions(
  type: LinkEntityType,
  { panel, targets, links, bookScopes }: Omit<LinkFormProps, 'onAdded' | 'onClose'>,
  t: Translator,
): StoryBibleTargetOption[] {
  if (type === 'document')
    return targets.document.map(({ id, title, type }) => ({
      id,
      label: title,
      hint: getLocalizedDocumentTypeLabel(type, t).toLocaleLowerCase(),
    }));
  if (type !== 'item') return recordOptions(type, targets, t);
  const linked = new Set(links.map((link) => otherEnd(link, panel).id));
  return targets.item
    .filter(({ id, manuscriptId }) => !linked.has(id) && bookScopes.includes(manuscriptId))
    .map(({ id, name, category, manuscriptId }) => ({
      id,
      label: name,
      hint: [bookTitle(manuscriptId, panel.documents), category].filter(Boolean).join(' · '),
    }));
}

const bookTitle = (id: string | null, documents: readonly DocumentRecord[]) =>
  documents.find((document) => document.id === id)?.title;

function recordOptions<Type extends Exclude<LinkEntityType, 'document' | 'item'>>(
  type: Type,
  targets: LinkTargets,
  t: Translator,
): StoryBibleTargetOption[] {
  const { name, hint } = storyKinds[type];
  const records = targets[type] as readonly StoryRecords[Type][];
  return records.map((record) => ({ id: record.id, label: name(record), hint: hint(record, t) }));
}
