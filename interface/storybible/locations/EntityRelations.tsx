/** A location's links to characters and to other locations, each with a label such as "ruler" or "by sea". */
import { type LucideIcon, Map as MapIcon, Plus, Users } from 'lucide-react';
import { useRef, useState } from 'react';
import type { CharacterRecord, LinkRecord, LocationRecord } from '../../../shared/records';
import { hostSentence, type Translator, useTranslation } from '../../i18n';
import { changeLinks, useRecordLinks } from '../../session/storyLists';
import { useUnsavedField } from '../../session/useUnsavedField';
import { Button, List, Row, Select, TextField, useOpener, Waiting } from '../../ui';
import { useToast } from '../../ui/toasts';
import { byName } from '../fields/sorting';
import { StoryBibleLinkRowActions, StoryBibleTargetPicker } from '../links';
import { locationTypeInWords, roleInWords } from '../links/storyKinds';
import { LinksFailed } from './LinksFailed';
import styles from './relations.module.css';

interface Kind {
  type: 'character' | 'location';
  icon: LucideIcon;
  /** The suggested labels, as they are stored. The first is preselected. */
  presets: readonly string[];
  /** The prefix of the presets' translation keys. */
  presetTexts: string;
  /**
   * Each value is the last part of a translation key under "storyBible.entity".
   */
  texts: Record<'title' | 'none' | 'search' | 'label' | 'submit', string>;
}

/**
 * Code below compares a kind with this very object to choose a style, so pass the constant on and
 * not a copy of it.
 */
const CAST: Kind = {
  type: 'character',
  icon: Users,
  presets: ['resident', 'ruler', 'frequents', 'works here', 'guards', 'visitor'],
  presetTexts: 'storyBible.castPresets',
  texts: {
    title: 'recurringCast',
    none: 'noCast',
    search: 'searchCharacter',
    label: 'customCastRole',
    submit: 'addToCast',
  },
};

/**
 * The form compares with this object by identity as well, to offer a plain list of locations
 * beside the search.
 */
const TRAVEL: Kind = {
  type: 'location',
  icon: MapIcon,
  presets: ['adjacent', '1 day travel', '3 days travel', '1 week travel', 'by sea', 'by road'],
  presetTexts: 'storyBible.travelPresets',
  texts: {
    title: 'travelConnections',
    none: 'noTravelLinks',
    search: 'searchLocation',
    label: 'travelNotesPlaceholder',
    submit: 'addConnection',
  },
};

interface RelationsProps {
  projectId: string;
  locationId: string;
  onNavigate(entityType: string, entityId: string): void;
}

/** The characters that belong to a location. Only those in `characters` are shown and offered. */
export function EntityLocationCast({
  characters,
  ...view
}: RelationsProps & { characters: readonly CharacterRecord[] }) {
  const t = useTranslation();
  // The hint is worked out here because it depends on the kind of record. After that, the shared
  // component needs just an id, a name and a hint.
  const others = characters.map((character) => ({ ...character, hint: roleInWords(character, t) }));
  return <Relations {...view} kind={CAST} others={others} />;
}

/** The ways to travel from a location to others. Only those in `locations` are shown and offered. */
export function EntityLocationTravel({
  locations,
  ...view
}: RelationsProps & { locations: readonly LocationRecord[] }) {
  const t = useTranslation();
  // The location itself is left out, so it can't be offered as a destination of its own.
  const others = locations
    .filter(({ id }) => id !== view.locationId)
    .map((location) => ({ ...location, hint: locationTypeInWords(location, t) }));
  return <Relations {...view} kind={TRAVEL} others={others} />;
}

interface Other {
  id: string;
  name: string;
  hint: string;
}

/** Translates the label if it is a preset. Any other label is the author's own and stays as it is. */
function translatePresetLabel(t: Translator, presetTexts: string, label: string): string {
  const key = `${presetTexts}.${label}`;
  // A missing translation is recognised by getting the key back. "ruler" has a key and is
  // translated, while for "smuggler" the key itself returns and the label is shown as written.
  const text = t(key);
  return text === key ? label : text;
}

/** The records in `others` that are linked to the location, sorted by name. */
function relatedTo(locationId: string, type: string, links: readonly LinkRecord[], others: readonly Other[]) {
  // Looking up by id in a map avoids a search through all records for each link.
  const known = new Map(others.map((other) => [other.id, other]));
  return links
    .flatMap(({ id, label, sourceType, sourceId, targetType, targetId }) => {
      // A link may have been made from either end. If A was linked to B, the page of A finds B as
      // the target, and the page of B finds A as the source.
      const isSource = sourceType === 'location' && sourceId === locationId;
      // When the location isn't the source it is taken to be the target without a check, so the
      // links passed in must all belong to this location.
      const other = isSource
        ? targetType === type && known.get(targetId)
        : sourceType === type && known.get(sourceId);
      // Links to another kind, or to a record that isn't in the given list, give an empty array
      // and so drop out. Two links to the same record give two rows, which is why rows are keyed
      // by the link.
      return other ? [{ linkId: id, otherId: other.id, name: other.name, label }] : [];
    })
    .sort(byName);
}

function Relations({
  kind,
  others,
  projectId,
  locationId,
  onNavigate,
}: RelationsProps & { kind: Kind; others: readonly Other[] }) {
  const t = useTranslation();
  const [isAdding, setAdding] = useState(false);
  const addButton = useOpener(isAdding);
  const loaded = useRecordLinks(projectId, { entityType: 'location', entityId: locationId });
  const text = (name: keyof Kind['texts']) => t(`storyBible.entity.${kind.texts[name]}`);

  const related = relatedTo(locationId, kind.type, loaded.value ?? [], others);
  // Records that are linked already aren't offered again, since the host would not make a second
  // link for them.
  const taken = new Set(related.map(({ otherId }) => otherId));
  // The button and the form wait for the links, because the form needs them to tell a new link
  // from an existing one. Keying the form by location discards a half-finished entry when another
  // location is shown, so it can't be saved to the wrong one.
  return (
    <section className={styles.section}>
      <header>
        <h3>{text('title')}</h3>
        {loaded.value && (
          <Button
            ref={addButton}
            size="small"
            tone="plain"
            icon={Plus}
            aria-expanded={isAdding}
            onClick={() => setAdding(!isAdding)}
          >
            {t('storyBible.shared.add')}
          </Button>
        )}
      </header>
      <LinksFailed loaded={loaded} />
      {loaded.isLoading && <Waiting>{t('common.loading')}</Waiting>}
      {loaded.value && (
        <AddForm
          key={locationId}
          {...{ kind, projectId, locationId }}
          hidden={!isAdding}
          links={loaded.value}
          offered={others.filter(({ id }) => !taken.has(id))}
          onClose={() => setAdding(false)}
        />
      )}
      {loaded.value && related.length === 0 && <p className={styles.none}>{text('none')}</p>}
      <List>
        {related.map(({ linkId, otherId, name, label }) => {
          // A link without a label is shown with a general word, and the same word is what the
          // row's editor receives.
          const shown = label ?? t('storyBible.shared.related');
          return (
            <Row
              key={linkId}
              icon={kind.icon}
              end={
                <span className={kind === CAST ? styles.role : undefined}>
                  {translatePresetLabel(t, kind.presetTexts, shown)}
                </span>
              }
              actions={
                <StoryBibleLinkRowActions
                  label={shown}
                  onUpdateLabel={(changedLabel) =>
                    changeLinks(projectId, window.lorewick.links.update({ linkId, label: changedLabel }))
                  }
                  onDelete={() => changeLinks(projectId, window.lorewick.links.delete({ linkId }))}
                />
              }
              onClick={() => onNavigate(kind.type, otherId)}
            >
              {name}
            </Row>
          );
        })}
      </List>
    </section>
  );
}

/** The form for a new link. It stays mounted while hidden, to keep its input. */
function AddForm({
  kind,
  projectId,
  locationId,
  hidden,
  links,
  offered,
  onClose,
}: {
  kind: Kind;
  projectId: string;
  locationId: string;
  hidden: boolean;
  links: readonly LinkRecord[];
  offered: readonly Other[];
  onClose(): void;
}) {
  const t = useTranslation();
  const { showToast } = useToast();
  const [firstPreset = ''] = kind.presets;
  // An empty id means that nothing is chosen yet, and it blocks submitting.
  const [otherId, setOtherId] = useState('');
  // This holds the stored form of a label, not its translation, so presets are saved alike in
  // every language.
  const [label, setLabel] = useState(firstPreset);
  const [isSaving, setSaving] = useState(false);
  const isRunning = useRef(false); // a ref, because a second click can come before a new state is rendered
  // The comparison is exact: typing "ruler" selects the preset, while "Ruler" is a label of the
  // author's own.
  const isPreset = kind.presets.includes(label);
  // Only a label of the author's own in a visible form counts as unsaved. A preset or an empty
  // field holds nothing that would be lost, and the callback puts the first preset back.
  const labelField = useUnsavedField(!hidden && !isPreset && label !== '', isSaving, () =>
    setLabel(firstPreset),
  );
  // The hooks above must run even when nothing is rendered; their state is what keeps the input
  // until the form is shown again.
  if (hidden) return null;

  async function add() {
    if (!otherId || isRunning.current) return;
    isRunning.current = true;
    setSaving(true);
    try {
      // The current location is the source of each link made here, for travel too. The page at the
      // other end still finds it, because both directions are searched.
      const ends = {
        sourceType: 'location',
        sourceId: locationId,
        targetType: kind.type,
        targetId: otherId,
      } as const;
      // The list compared below is the one from the render in which the form was submitted. A link
      // that is really new can't be in it, even if the list is refreshed during the wait.
      const link = await changeLinks(
        projectId,
        window.lorewick.links.create({ projectId, ...ends, relation: 'related', label }),
      );
      // If the two records are linked already, the host returns that link and ignores the new label.
      if (links.some(({ id }) => id === link.id)) throw new Error();
      // The input is cleared only after success. A failure, or a pair that was linked already,
      // skips this and leaves the form open as it was.
      setOtherId('');
      setLabel(firstPreset);
      onClose();
    } catch (failure) {
      showToast(hostSentence(failure, t('common.couldNotSave')), 'error');
    }
    // The failure was handled above, so this is reached either way and the form can be used again.
    isRunning.current = false;
    setSaving(false);
  }

  const text = (name: keyof Kind['texts']) => t(`storyBible.entity.${kind.texts[name]}`);
  // The value is the label as stored, and the translation is just for display.
  const presets = kind.presets.map((value) => ({
    value,
    label: translatePresetLabel(t, kind.presetTexts, value),
  }));
  // The label's list and text field edit the same state. For a label such as "smuggler", the list
  // gets an extra hidden option with an empty value, so that it can show the text without offering
  // it; picking a preset then replaces the text.
  return (
    <form
      className={styles.form}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and reload the page.
        event.preventDefault();
        void add();
      }}
    >
      <StoryBibleTargetPicker
        options={offered.map(({ id, name, hint }) => ({ id, label: name, hint }))}
        value={otherId}
        placeholder={text('search')}
        disabled={isSaving}
        onChange={setOtherId}
      />
      {kind === TRAVEL && (
        <Select
          hideLabel
          label={text('search')}
          value={otherId}
          options={[
            { value: '', label: text('search') },
            ...offered.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          disabled={isSaving}
          onChange={setOtherId}
        />
      )}
      <Select
        hideLabel
        label={text('title')}
        value={isPreset ? label : ''}
        options={isPreset ? presets : [{ value: '', label, hidden: true }, ...presets]}
        disabled={isSaving}
        onChange={setLabel}
      />
      <TextField
        ref={labelField}
        hideLabel
        label={text('label')}
        placeholder={text('label')}
        value={label}
        disabled={isSaving}
        onChange={setLabel}
      />
      <footer>
        <Button tone="plain" disabled={isSaving} onClick={onClose}>
          {t('common.cancel')}
        </Button>
        <Button type="submit" disabled={!otherId || isSaving}>
          {isSaving ? t('common.saving') : text('submit')}
        </Button>
      </footer>
    </form>
  );
}
