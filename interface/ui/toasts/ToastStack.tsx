import { Award, X } from 'lucide-react';
import { createPortal } from 'react-dom';
import { useTranslation } from '../../i18n';
import { Button, IconButton, STATUS_ICONS } from '..';
import type { Toast } from './queue';
import styles from './ToastStack.module.css';

/** Shows the toasts, the newest at the bottom. */
export function ToastStack({
  toasts,
  onDismiss,
}: {
  toasts: readonly Toast[];
  onDismiss: (id: string) => void;
}) {
  const t = useTranslation();
  if (toasts.length === 0) return null;
  return createPortal(
    <div className={styles.stack}>
      {toasts.map(({ id, message, tone, variant, action, onClose }) => {
        const Icon = variant === 'achievement' ? Award : STATUS_ICONS[tone];
        const close = () => {
          onDismiss(id);
          onClose?.();
        };
        return (
          <div
            key={id}
            role="status"
            data-tone={variant ?? tone}
            className={styles.toast}
            // A click on a toast leaves the focus in the text.
            onMouseDown={(event) => event.preventDefault()}
          >
            <Icon />
            <p>{message}</p>
            {action && (
              <Button
                size="small"
                onClick={() => {
                  close();
                  action.run();
                }}
              >
                {action.label}
              </Button>
            )}
            <IconButton size="small" icon={X} label={t('common.close')} onClick={close} />
          </div>
        );
      })}
    </div>,
    document.body,
  );
}
