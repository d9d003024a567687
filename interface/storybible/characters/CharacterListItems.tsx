/*
 * Draws one character as a card or as a row, and the switch between the layouts of the list. Cards
 * and rows take the same basic props and leave selection, pinning and opening to the parent. Both
 * show a pin through one shared indicator, whose element id links it to the button as its
 * description.
 */
import { BookOpen, Grid2x2, Image, List, Pencil, Pin } from 'lucide-react';
import type { CharacterRecord, MediaAssetRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { classes, IconButton, SegmentedControl, tooltip } from '../../ui';
import { StoryBibleEntityAvatar } from '../fields/StoryBibleEntityAvatar';
import { CharacterTags } from './CharacterTags';
import { splitCharacterValues } from './characterForm';
import { CHARACTER_VIEWS, type CharacterView } from './characterView';
import styles from './listItems.module.css';

/**
 * A card shows the first three tags: of five, the last two are left out without a hint.
 */
const MOST_TAGS = 3;

/**
 * Needs an entry for each member of CHARACTER_VIEWS, because the toggle looks up icon and label by
 * view. The labels are translation keys, resolved during rendering so that they follow the current
 * language.
 */
const VIEW_LOOKS = {
  list: { icon: List, label: 'storyBible.viewModes.list' },
  grid: { icon: Grid2x2, label: 'storyBible.viewModes.compactGrid' },
  portrait: { icon: Image, label: 'storyBible.viewModes.portraitGrid' },
};

export function CharacterViewToggle({
  value,
  onChange,
}: {
  value: CharacterView;
  onChange(view: CharacterView): void;
}) {
  const t = useTranslation();
  return (
    <SegmentedControl
      iconsOnly
      label={t('storyBible.characters.viewLayout')}
      value={value}
      onChange={onChange}
      options={CHARACTER_VIEWS.map((view) => ({
        value: view,
        icon: VIEW_LOOKS[view].icon,
        label: t(VIEW_LOOKS[view].label),
      }))}
    />
  );
}

/**
 * The id is the one that the button's aria-describedby names, so both must be built alike. The
 * label is on the span because the icon has no text.
 */
function CharacterPinIndicator({ id }: { id: string }) {
  const t = useTranslation();
  const label = t('storyBible.characters.pinned');
  return (
    <span id={id} role="img" aria-label={label} {...tooltip(label)} className={styles.pin}>
      <Pin />
    </span>
  );
}

interface CharacterItemProps {
  character: CharacterRecord;
  bookLabel: string;
  mediaAssets: readonly MediaAssetRecord[];
  selected: boolean;
  /**
   * A missing value counts as not pinned.
   */
  pinned?: boolean;
  onOpen(): void;
}

/** A character's card, as one button. With `portrait` it has a large picture at the top instead of a small one. */
export function CharacterCard({
  character,
  bookLabel,
  mediaAssets,
  selected,
  pinned = false,
  portrait = false,
  onOpen,
}: CharacterItemProps & { portrait?: boolean }) {
  const t = useTranslation();
  const { id, name, color, portraitMediaId, role, storyStatus, description, canonicalTags } = character;
  // Needed because aria-label replaces the card's content as its accessible name, so the pin
  // inside would go unmentioned. The description refers to it by this id, and is left out when
  // there is no pin to refer to.
  const pinId = `pinned-${id}`;
  // Shared by the large and the small picture, of which one is rendered. The const assertion keeps
  // shape as the literal 'rounded' instead of a plain string.
  const picture = { name, color, portraitMediaId, mediaAssets, shape: 'rounded' } as const;
  return (
    <button
      type="button"
      aria-label={name}
      aria-describedby={pinned ? pinId : undefined}
      aria-current={selected || undefined}
      data-pinned={pinned || undefined}
      onClick={onOpen}
      className={classes(styles.card, portrait ? styles.portrait : styles.compact)}
    >
      {portrait && (
        <span className={styles.picture}>
          <StoryBibleEntityAvatar {...picture} size="fill" />
        </span>
      )}
      <span className={styles.who}>
        {!portrait && <StoryBibleEntityAvatar {...picture} size={40} />}
        <span>
          <span className={styles.name}>
            {pinned && <CharacterPinIndicator id={pinId} />}
            {name}
          </span>
          <span className={styles.meta}>
            {t(`storyBible.roles.${role}`)} · {t(`storyBible.storyStatus.${storyStatus}`)}
          </span>
        </span>
      </span>
      <span className={styles.about}>{description || t('storyBible.characters.noDescription')}</span>
      <CharacterTags tags={canonicalTags?.slice(0, MOST_TAGS) ?? []} />
      <span className={classes(styles.meta, styles.book)}>
        <BookOpen />
        {bookLabel}
      </span>
    </button>
  );
}

export function CharacterRow({
  character,
  bookLabel,
  linkCount,
  mediaAssets,
  selected,
  pinned = false,
  onOpen,
  onEdit,
}: CharacterItemProps & {
  /** undefined while the links are loading. */
  linkCount: number | undefined;
  /**
   * Has a button of its own beside the two that open the character, since buttons must not be
   * nested. This is why the row is a div, while the card is a single button.
   */
  onEdit(): void;
}) {
  const t = useTranslation();
  // The last line joins the link count and the affiliation. A count of 0 is still shown, because
  // the test is for undefined and not for a falsy number. With neither part, a non-breaking space
  // keeps the line from collapsing.
  const { id, name, color, portraitMediaId, description, aliases, affiliation } = character;
  const pinId = `pinned-${id}`;
  // The second line takes the first text that is there: the aliases, then the description, then
  // the text for no description. Splitting and joining gives the aliases an even separator, and
  // aliases that yield no values count as absent.
  const known = splitCharacterValues(aliases).join(', ');
  return (
    <div className={styles.row} data-current={selected || undefined} data-pinned={pinned || undefined}>
      <StoryBibleEntityAvatar {...{ name, color, portraitMediaId, mediaAssets }} shape="rounded" size={36} />
      <button type="button" aria-describedby={pinned ? pinId : undefined} onClick={onOpen}>
        <span className={styles.rowName}>
          {pinned && <CharacterPinIndicator id={pinId} />}
          {name}
        </span>
        <span className={styles.line}>
          {known || description || t('storyBible.characters.noDescription')}
        </span>
      </button>
      <button type="button" onClick={onOpen}>
        <span className={styles.line}>{t('storyBible.characters.bookAssociation', { book: bookLabel })}</span>
        <span className={styles.line}>
          {[linkCount !== undefined && t('storyBible.shared.storyLinks', { count: linkCount }), affiliation]
            .filter(Boolean)
            .join(' · ') || '\u00a0'}
        </span>
      </button>
      <IconButton icon={Pencil} label={t('storyBible.characters.editCharacter', { name })} onClick={onEdit} />
    </div>
  );
}
