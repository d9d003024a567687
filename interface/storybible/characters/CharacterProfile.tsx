/*
 * Lays out the page of one character: a bar with actions, a header with facts, and two tabs. Both
 * panels stay mounted and the inactive one is merely hidden, so the connections can load and
 * deliver their summary to the header before their tab is opened. Whether the page reads or edits
 * depends on the editor passed in. One generated id prefixes the ids of title, tabs, panels and
 * inputs, and the focus handling finds its targets by it.
 */
import { ArrowLeft, BookOpen, Download, Link, type LucideIcon, Pencil, Pin, Trash2 } from 'lucide-react';
import { type ReactNode, useEffect, useEffectEvent, useId, useLayoutEffect, useRef, useState } from 'react';
import type {
  CharacterRecord,
  DocumentRecord,
  LocationRecord,
  MediaAssetRecord,
} from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { FIELDS, isInField } from '../../session/navigation/lastChoice';
import { Button, Chip, StatusCallout, Tabs, tooltip } from '../../ui';
import { StoryBibleEntityAvatar } from '../fields';
import { CharacterProfileContent } from './CharacterProfileContent';
import { CharacterTags } from './CharacterTags';
import { splitCharacterValues } from './characterForm';
import styles from './profile.module.css';
import type { CharacterDraftEditor } from './useCharacterWorkspaceDraft';

/**
 * The order in which the panels are rendered. ProfileTab is derived from this list, but the labels
 * are given separately to Tabs, so a new tab must be added there as well.
 */
const PROFILE_TABS = ['profile', 'connections'] as const;
export type ProfileTab = (typeof PROFILE_TABS)[number];

/** The filters of the character list that can be set from a profile. */
export type BrowseFilter = 'role' | 'status' | 'book';

interface CharacterProfileProps {
  character: CharacterRecord;
  /**
   * Without an editor the page is read-only, though the Edit button is still shown and calls
   * onEdit.
   */
  editor?: CharacterDraftEditor;
  /**
   * Read when the page mounts; a later change has no effect on the open tab.
   */
  initialTab?: ProfileTab;
  onTabChange?(tab: ProfileTab): void;
  documents?: readonly DocumentRecord[];
  locations?: readonly LocationRecord[];
  mediaAssets?: readonly MediaAssetRecord[];
  bookLabel: string;
  /** Absent until the connections are loaded. */
  connectionSummary?: { visibleCount: number };
  pinned: boolean;
  graphAction?: ReactNode;
  connections: ReactNode;
  onEdit(): void;
  onTogglePin(): void;
  onExport(): void;
  onClose(): void;
  /**
   * Receives the clicked button as the anchor. Without this callback there is no Delete button.
   */
  onDelete?(anchor: HTMLElement): void;
  /**
   * Without it the facts become plain chips that cannot be clicked.
   */
  onBrowseFilter?(filter: BrowseFilter): void;
}

/**
 * One shared empty list for the defaults. A literal [] in the parameters would be a new array on
 * each render and would look like a change to memos and effects further down.
 */
const NONE: readonly never[] = [];

/** The page of one character. Its fields are edited in place. */
export function CharacterProfile({
  character,
  editor,
  initialTab = 'profile',
  onTabChange,
  documents = NONE,
  locations = NONE,
  mediaAssets = NONE,
  bookLabel,
  connectionSummary,
  connections,
  onBrowseFilter,
  ...bar
}: CharacterProfileProps) {
  const t = useTranslation();
  // Prefixes the ids on this page. The content panel gets it as idPrefix, so an input's id is this
  // value, a hyphen and the field name, which is what the focus on an invalid field relies on.
  const id = useId();
  const [tab, setTab] = useState(initialTab);
  // Calls the latest onTabChange without making it a dependency, so a parent that passes a new
  // function on each render does not trigger another report.
  const report = useEffectEvent((shown: typeof tab) => onTabChange?.(shown));
  // Runs after mounting too, so the parent learns the first tab without a click.
  useEffect(() => report(tab), [tab]);
  // The callback opens the profile tab, because a field in a hidden panel cannot take focus.
  const panels = useProfileFocus(id, character.id, editor, () => setTab('profile'));
  const { name, color, portraitMediaId, canonicalTags = NONE } = character;
  const aliases = splitCharacterValues(character.aliases);

  return (
    <article aria-labelledby={`${id}-title`} ref={panels} className={styles.profile}>
      <ContextBar editor={editor} {...bar} />
      <header className={styles.head}>
        <span className={styles.picture}>
          <StoryBibleEntityAvatar
            {...{ name, color, portraitMediaId, mediaAssets }}
            shape="rounded"
            size="fill"
          />
        </span>
        <div className={styles.who}>
          <h1 id={`${id}-title`} tabIndex={-1}>
            {name}
          </h1>
          {aliases.length > 0 && (
            <p className={styles.aliases}>
              <span className={styles.unseen}>{t('storyBible.fields.aliases')}: </span>
              {aliases.join(' · ')}
            </p>
          )}
          <Facts
            {...{ character, documents, bookLabel, onBrowseFilter }}
            disabled={editor?.saving ?? false}
          />
          {!editor?.editing && <CharacterTags tags={canonicalTags} interactive />}
          <p className={styles.connections}>
            <Link />
            {connectionSummary
              ? t('storyBible.connections.summary', { count: connectionSummary.visibleCount })
              : t('common.loading')}
          </p>
        </div>
      </header>
      {editor?.error && (
        <div className={styles.error}>
          <StatusCallout variant="error">{editor.error}</StatusCallout>
        </div>
      )}
      <Tabs
        label={name}
        value={tab}
        onChange={setTab}
        ids={{ tab: `${id}-tab`, panel: `${id}-panel` }}
        tabs={[
          { value: 'profile', label: t('storyBible.characters.profile') },
          { value: 'connections', label: t('links.title') },
        ]}
        className={styles.tabs}
      />
      {PROFILE_TABS.map((panel) => (
        <div
          key={panel}
          id={`${id}-panel-${panel}`}
          role="tabpanel"
          aria-labelledby={`${id}-tab-${panel}`}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: keyboard users must reach a panel without controls
          tabIndex={0}
          hidden={panel !== tab}
        >
          {panel === 'connections' ? (
            connections
          ) : (
            <CharacterProfileContent
              {...{ character, editor, documents, locations, mediaAssets }}
              idPrefix={id}
            />
          )}
        </div>
      ))}
    </article>
  );
}

/** Focuses the name when the page opens, the first field when editing begins, "Edit" after it, and invalid fields. */
function useProfileFocus(
  id: string,
  characterId: string,
  editor: CharacterDraftEditor | undefined,
  showFields: () => void,
) {
  const article = useRef<HTMLElement>(null);
  // Holds the newest callback, so the effects below can call it without listing it as a dependency
  // and running again for each new function.
  const show = useRef(showFields);
  show.current = showFields;
  // Searches inside this article alone and does nothing if no element matches.
  const focus = (selector: string) => article.current?.querySelector<HTMLElement>(selector)?.focus();

  // Runs before the browser paints, and again for another character on the same page. A field that
  // already has focus keeps it, so that typing is not interrupted. The heading can take focus
  // because of its tabIndex of -1, and preventScroll leaves the scroll position alone.
  useLayoutEffect(() => {
    if (!isInField()) document.getElementById(`${id}-title`)?.focus({ preventScroll: true });
  }, [id, characterId]);

  // Taken from the form, since that is what makes the content panel render inputs.
  const isWriting = Boolean(editor?.form);
  // Tells the end of editing from a page that was not being edited. Without it, opening the page
  // would move focus from the name to the Edit button.
  const wasWriting = useRef(false);
  // On opening, both flags are false and nothing happens. When editing starts, the profile tab is
  // shown and its first field focused. When it ends, the old flag is still true, so Edit gets the
  // focus unless the user is already in a field.
  useEffect(() => {
    if (isWriting) {
      show.current();
      // In the next frame, because the fields' panel may have been hidden until now.
      requestAnimationFrame(() => isInField() || focus(`[role="tabpanel"]:not([hidden]) :is(${FIELDS})`));
    } else if (wasWriting.current && !isInField()) focus('[data-edit]');
    // Must come after the test above, which needs the value from the previous run.
    wasWriting.current = isWriting;
  }, [isWriting]);

  const { errorField, error } = editor ?? {};
  // Runs when the field or the message changes, so a different message for the same field focuses
  // it again. The same pair a second time does not.
  useEffect(() => {
    if (!errorField || !error) return;
    show.current();
    // Waits a frame so that the panel is visible again after the tab change. If no element has
    // this id, focus stays where it is.
    requestAnimationFrame(() => document.getElementById(`${id}-${errorField}`)?.focus());
  }, [id, errorField, error]);
  return article;
}

/**
 * Swaps Edit for Cancel and Save during editing, while pin, graph, export and delete stay in
 * place. Cancel and Delete are locked during a save, and Save follows its own flag, saveDisabled.
 * The attribute data-edit marks the button that useProfileFocus looks for when editing ends, so it
 * must not be dropped.
 */
function ContextBar({
  editor,
  pinned,
  graphAction,
  onEdit,
  onTogglePin,
  onExport,
  onClose,
  onDelete,
}: Pick<
  CharacterProfileProps,
  'editor' | 'pinned' | 'graphAction' | 'onEdit' | 'onTogglePin' | 'onExport' | 'onClose' | 'onDelete'
>) {
  const t = useTranslation();
  /** The properties of a button that shows only its icon on a narrow page. */
  const secondaryButton = (icon: LucideIcon, key: string) => {
    // Used as the accessible name and the tooltip as well as the visible text, so the button keeps
    // its name when the text is not displayed.
    const label = t(`storyBible.${key}`);
    return {
      tone: 'plain',
      icon,
      'aria-label': label,
      ...tooltip(label),
      children: <span>{label}</span>,
    } as const;
  };
  return (
    <div className={styles.bar}>
      <Button tone="plain" icon={ArrowLeft} onClick={onClose}>
        {t('storyBible.characters.workspaceTitle')}
      </Button>
      {editor?.editing ? (
        <>
          <span role="status" className="meta">
            {editor.dirty ? t('common.unsaved') : t('storyBible.characters.editMode')}
          </span>
          <Button disabled={editor.saving} onClick={editor.cancel}>
            {t('common.cancel')}
          </Button>
          <Button tone="accent" disabled={editor.saveDisabled} onClick={() => void editor.save()}>
            {t(editor.saving ? 'common.saving' : 'common.save')}
          </Button>
        </>
      ) : (
        <Button icon={Pencil} data-edit onClick={onEdit}>
          {t('common.edit')}
        </Button>
      )}
      <Button
        {...secondaryButton(Pin, pinned ? 'characters.unpinAria' : 'characters.pinAria')}
        aria-pressed={pinned}
        onClick={onTogglePin}
      />
      {graphAction}
      <Button {...secondaryButton(Download, 'exportImport.exportSheet')} onClick={onExport} />
      {onDelete && (
        <Button
          {...secondaryButton(Trash2, 'characters.deleteCharacter')}
          disabled={editor?.saving}
          onClick={(event) => onDelete(event.currentTarget)}
        />
      )}
    </div>
  );
}

/** Chips with role, story status and book. A click lists the characters that share it. */
function Facts({
  character,
  documents,
  bookLabel,
  disabled,
  onBrowseFilter,
}: Pick<CharacterProfileProps, 'character' | 'bookLabel' | 'onBrowseFilter'> & {
  documents: readonly DocumentRecord[];
  /**
   * True during a save, so that a click on a chip cannot leave for the list in the middle of it.
   */
  disabled: boolean;
}) {
  const t = useTranslation();
  const { role, storyStatus, manuscriptId, color } = character;
  // A null manuscriptId belongs to no single book and passes. Otherwise the id must be that of a
  // manuscript in documents: for b1 without such a document, the chip still shows the book label
  // but offers no filter.
  const isBookThere =
    manuscriptId === null || documents.some(({ id, type }) => id === manuscriptId && type === 'manuscript');
  // Builds one chip. The clickable form also gets a label with the filter's name before the value,
  // since the value alone would not say what a click filters by.
  const fact = (filter: BrowseFilter, key: string, text: string, mark?: ReactNode) => {
    const content = (
      <>
        {mark}
        {text}
      </>
    );
    if (!onBrowseFilter || (filter === 'book' && !isBookThere)) return <Chip key={filter}>{content}</Chip>;
    return (
      <Chip
        key={filter}
        label={`${t(`storyBible.characters.${key}`)}: ${text}`}
        disabled={disabled}
        onClick={() => onBrowseFilter(filter)}
      >
        {content}
      </Chip>
    );
  };
  return (
    <div className={styles.facts}>
      {fact(
        'role',
        'roleFilter',
        t(`storyBible.roles.${role}`),
        <i className={styles.dot} style={{ background: color }} />,
      )}
      {fact('status', 'statusFilter', t(`storyBible.storyStatus.${storyStatus}`))}
      {fact('book', 'scopeLabel', bookLabel, <BookOpen />)}
    </div>
  );
}
