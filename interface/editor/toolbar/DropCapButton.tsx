/*
 * Runs the drop cap command from a button whose tooltip tells whether it is active, while its
 * accessible name stays the same.
 */
import type { Editor } from '@tiptap/core';
import { useTranslation } from '../../i18n';
import { Button, tooltip } from '../../ui';
import { useIsActive } from './CommandButton';
import { dropCap } from './commands';
import styles from './ToolbarMenu.module.css';

export function DropCapButton({ editor }: { editor: Editor | null }) {
  const t = useTranslation();
  // The hook gives undefined without an editor. False makes `aria-pressed` and the tooltip say
  // "off" then.
  const isActive = useIsActive({ editor, command: dropCap }) ?? false;
  return (
    <Button
      tone="plain"
      size="small"
      icon={dropCap.icon}
      aria-label={t(dropCap.label)}
      aria-pressed={isActive}
      {...tooltip(t(`editor.panel.dropCap.${isActive ? 'enabled' : 'disabled'}`))}
      disabled={!editor}
      onClick={() => editor && dropCap.run(editor)}
      className={`${styles.trigger} ${isActive ? styles.active : ''}`}
    />
  );
}
