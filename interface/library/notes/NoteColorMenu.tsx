import type { NoteColorId } from '../../../shared/records';
import { getLocalizedNoteColors, useTranslation } from '../../i18n';
import { classes, MenuLabel, PopupMenu, tooltip } from '../../ui';
import styles from './NoteColorMenu.module.css';
import { getNoteColorStyles } from './noteColors';

/** The colours that a note can take, at the place where its menu was asked for. */
export function NoteColorMenu({
  at,
  currentColorId,
  onSelect,
  onClose,
}: {
  at: { x: number; y: number };
  currentColorId: NoteColorId;
  onSelect(colorId: NoteColorId): void;
  onClose(): void;
}) {
  const t = useTranslation();
  const title = t('misc.noteColorMenu.title');
  return (
    <PopupMenu anchor={at} label={title} width={180} onClose={onClose}>
      <MenuLabel>{title}</MenuLabel>
      <div className={styles.swatches}>
        {getLocalizedNoteColors(t).map(({ id, label }) => (
          <button
            key={id}
            type="button"
            role="menuitemradio"
            aria-label={label}
            aria-checked={id === currentColorId}
            data-autofocus={id === currentColorId || undefined}
            {...tooltip(label)}
            onClick={() => onSelect(id)}
            className={classes(getNoteColorStyles(id))}
          />
        ))}
      </div>
    </PopupMenu>
  );
}
