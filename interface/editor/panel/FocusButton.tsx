import { Maximize2, Minimize2 } from 'lucide-react';
import { useTranslation } from '../../i18n';
import { Button, tooltip } from '../../ui';
import styles from './EditorPanel.module.css';

const SHORTCUT = /MAC/.test(navigator.platform.toUpperCase()) ? '⌘⇧F' : 'Ctrl+Shift+F';

export function FocusButton({ isOn, onToggle }: { isOn: boolean; onToggle: () => void }) {
  const t = useTranslation();
  return (
    <Button
      tone="plain"
      size="small"
      icon={isOn ? Minimize2 : Maximize2}
      className={styles.focus}
      aria-pressed={isOn}
      aria-label={t(`editor.panel.focusMode.${isOn ? 'exit' : 'enter'}`)}
      {...tooltip(t(`editor.panel.focusMode.${isOn ? 'exitTitle' : 'enterTitle'}`, { shortcut: SHORTCUT }))}
      // Entering focus mode leaves the focus in the text.
      onMouseDown={(event) => isOn || event.preventDefault()}
      onClick={onToggle}
    >
      {t(`editor.panel.focusMode.${isOn ? 'exitLabel' : 'label'}`)}
    </Button>
  );
}
