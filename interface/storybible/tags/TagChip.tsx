/*
 * Draws tags as coloured chips, as a short row of chips with a count of the rest, and as bare
 * dots. Chips and rows render nothing while tags are switched off; a dot doesn't check this. The
 * colour comes from the shared swatches by the tag's colour key. A click on an interactive chip
 * only announces the tag together with the path of the open workspace, so the chip itself does no
 * navigation.
 */
import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { useTranslation } from '../../i18n';
import { useOpenWorkspace } from '../../session/openWorkspace';
import { classes, tooltip } from '../../ui';
import { tagColors, useTagSwatches } from './swatches';
import './TagChip.css';
import { announceTagOpen, useTagsEnabled } from './tagEvents';
import type { TagChipListProperties, TagChipProperties } from './tagProperties';

/** A tag's name in its colour. */
export function TagChip(properties: TagChipProperties) {
  // The check sits in a wrapper, so the hooks of the inner component run only while tags are
  // enabled and neither component calls a hook conditionally.
  return useTagsEnabled() ? <ShownTagChip {...properties} /> : null;
}

function ShownTagChip({
  tag: { id, name, colorKey },
  interactive = false,
  compact = false,
  onRemove,
  disabled = false,
  navigationDisabled = false,
}: TagChipProperties) {
  const { workspacePath } = useOpenWorkspace();
  const style = tagColors(useTagSwatches(), colorKey);
  const className = classes('tags-chip', compact && 'tags-chip--card');
  const text: ReactNode = compact ? <span {...tooltip(name)}>{name}</span> : name;
  // Shared by both forms of the button. With `onRemove` it sits in a span beside the remove
  // button, because buttons can't be nested; without it, the button itself is the chip.
  const opening = {
    type: 'button' as const,
    ...tooltip(name),
    'aria-label': name,
    disabled: disabled || navigationDisabled,
    onClick(event: React.MouseEvent) {
      event.stopPropagation(); // or the click would also open the card that the chip is on
      if (workspacePath) announceTagOpen(workspacePath, id);
    },
  };
  if (onRemove)
    return (
      <span className={className} style={style}>
        {interactive ? <button {...opening}>{text}</button> : <span {...tooltip(name)}>{text}</span>}
        <RemoveTagButton name={name} onRemove={onRemove} disabled={disabled} />
      </span>
    );
  return interactive ? (
    <button {...opening} className={className} style={style}>
      {text}
    </button>
  ) : (
    <span {...tooltip(name)} className={className} style={style}>
      {text}
    </span>
  );
}

function RemoveTagButton({
  name,
  onRemove,
  disabled,
}: {
  name: string;
  onRemove(): void;
  disabled?: boolean;
}) {
  const t = useTranslation();
  const text = t('tags.removeAssignment');
  return (
    <button
      type="button"
      aria-label={`${text}: ${name}`}
      {...tooltip(text)}
      disabled={disabled}
      onClick={(event) => {
        event.stopPropagation();
        onRemove();
      }}
      className="tags-chip-remove"
    >
      <X />
    </button>
  );
}

/** The first few tags of a card, and how many more there are. */
export function TagChipList({ tags, limit = 3, interactive = false }: TagChipListProperties) {
  const t = useTranslation();
  const isEnabled = useTagsEnabled();
  if (!isEnabled || tags.length === 0) return null;
  // Shows at least one chip, even for a limit of 0. Five tags with a limit of 3 give three chips
  // and "+2".
  const shown = tags.slice(0, Math.max(1, limit));
  const hidden = tags.length - shown.length;
  const more = t('tags.moreTags', { count: hidden });
  return (
    <span className="note-tag-summary">
      {shown.map((tag) => (
        <TagChip key={tag.id} tag={tag} interactive={interactive} compact />
      ))}
      {hidden > 0 && (
        <span role="img" {...tooltip(more)} aria-label={more} className="note-chip-overflow">
          +{hidden}
        </span>
      )}
    </span>
  );
}

export function TagDot({
  colorKey,
  label,
}: {
  colorKey: TagChipProperties['tag']['colorKey'];
  label?: string;
}) {
  const style = tagColors(useTagSwatches(), colorKey);
  // With a label the dot is an image that screen readers can name. Without one it is hidden from
  // them, so the text beside it has to say what it stands for.
  return label ? (
    <span role="img" {...tooltip(label)} aria-label={label} className="tags-dot" style={style} />
  ) : (
    <span aria-hidden="true" className="tags-dot" style={style} />
  );
}
