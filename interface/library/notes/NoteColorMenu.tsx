import type { KeyboardEvent } from 'react';
import type { NoteColorId } from '../../../shared/records';
import { getLocalizedNoteColors, useTranslation } from '../../i18n';
import { classes, MenuLabel, PopupMenu, tooltip } from '../../ui';
import styles from './NoteColorMenu.module.css';
import { getNoteColorStyles } from './noteColors';

const COLUMNS = 4;

function walkSwatches(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -COLUMNS, ArrowDown: COLUMNS }[event.key];
  if (step === undefined) return;
  event.preventDefault();
  event.stopPropagation(); // the menu's own arrow keys would treat the grid as a list
  const swatches = [...event.currentTarget.querySelectorAll('button')];
  const at = swatches.indexOf(event.target as HTMLButtonElement);
  swatches.at((at + step) % swatches.length)?.focus();
}

/** A note's context menu, with the colours to choose from. `at` is the position of the pointer. */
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
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it handles the arrow keys of the buttons in it */}
      <div onKeyDown={walkSwatches} className={styles.swatches}>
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
