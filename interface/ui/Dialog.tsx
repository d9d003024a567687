import { X } from 'lucide-react';
import { type MouseEvent, type ReactNode, useEffect, useId, useRef } from 'react';
import { createPortal } from 'react-dom';
import { useTranslation } from '../i18n';
import type { FormState } from '../session/unsavedWork';
import { Button, IconButton } from './Button';
import { classes } from './classes';
import styles from './Dialog.module.css';
import { useEscape } from './escape';
import { keepTabInside, useReturnFocus } from './focus';
import { PopupLayer } from './Popup';
import { useKeysOnPurpose, useOwnPresses } from './presses';
import { StatusCallout } from './StatusCallout';

interface DialogProps {
  title: ReactNode;
  /** A grey line under the title. */
  line?: ReactNode;
  /** 440, 640 or 880 px: a question, a form, a picker. */
  size?: 'question' | 'form' | 'picker';
  /** Escape and the close button. Without it the dialog can only be left through its own buttons. */
  onClose?: () => void;
  /**
   * What `useUnsavedForm` answers for the form in it. Once the author has filled something in only the buttons close
   * the dialog, no stray key and no slip of the hand.
   */
  form?: FormState;
  /** Work is running that must not be left: until it ends, nothing closes the dialog. */
  busy?: boolean;
  /** Names the close button; "Close" unless given. */
  closeLabel?: string;
  /** Also closes with a press beside the dialog: for pickers and what only shows something. */
  closesOutside?: boolean;
  /** Buttons at the bottom right, the main one last. Give them size="large". */
  actions?: ReactNode;
  /** Its place in layers.css, for what opens above other dialogs. */
  layer?: 'dialog' | 'character-dialog' | 'media-picker' | 'confirm';
  className?: string;
  children?: ReactNode;
}

/** Shown while it is rendered. Focus goes to `autoFocus`, else to the first field, and returns at the end. */
export function Dialog({
  title,
  line,
  size = 'question',
  onClose,
  form,
  busy,
  closeLabel,
  closesOutside,
  actions,
  layer = 'dialog',
  className,
  children,
}: DialogProps) {
  const t = useTranslation();
  const id = useId();
  const dialog = useRef<HTMLDivElement>(null);
  const dismiss = () => !form?.isUnsaved && !busy && onClose?.();
  useEscape(dismiss);
  useReturnFocus(dialog);
  const presses = {
    ...useOwnPresses(),
    onMouseDown: (event: MouseEvent) => {
      if (event.target !== event.currentTarget) return;
      event.preventDefault(); // the focus stays in the field
      const { activeElement } = document;
      // The press closes the open list of a choice, and only that.
      if (activeElement instanceof HTMLOptionElement) activeElement.closest('select')?.focus();
      else if (closesOutside) dismiss();
    },
  };

  useEffect(() => {
    const element = dialog.current;
    if (!element || element.contains(document.activeElement)) return;
    const field = element.querySelector<HTMLElement>('input:not(:disabled), textarea:not(:disabled)');
    (field ?? element).focus();
  }, []);

  return createPortal(
    <div className={styles.scrim} style={{ zIndex: `var(--z-${layer})` }} {...presses}>
      <PopupLayer value={`calc(var(--z-${layer}) + 10)`}>
        <div
          ref={dialog}
          role="dialog"
          aria-modal="true"
          aria-labelledby={`${id}-title`}
          aria-describedby={line ? `${id}-line` : undefined}
          tabIndex={-1}
          data-layer
          onKeyDown={keepTabInside}
          className={classes(styles.dialog, styles[size], className)}
        >
          <div className={styles.head}>
            <div>
              <h2 id={`${id}-title`}>{title}</h2>
              {line && <p id={`${id}-line`}>{line}</p>}
            </div>
            {onClose && size !== 'question' && (
              <IconButton
                label={closeLabel ?? t('common.close')}
                icon={X}
                disabled={busy}
                onClick={onClose}
              />
            )}
          </div>
          {/* A section, so that the head of a part of the dialog isn't taken for the head of the window. */}
          {children && <section className={styles.body}>{children}</section>}
          {form?.hasBlockedClosing && (
            <StatusCallout compact variant="error" className={styles.held}>
              {t('common.saveBeforeClosing')}
            </StatusCallout>
          )}
          {actions && <div className={styles.actions}>{actions}</div>}
        </div>
      </PopupLayer>
    </div>,
    document.body,
  );
}

interface ConfirmDialogProps {
  title: ReactNode;
  /** What will happen. */
  message?: ReactNode;
  confirmLabel: string;
  /** "Cancel" unless given. */
  cancelLabel?: string;
  /** For what cannot be undone: red, and never preselected. */
  danger?: boolean;
  /** While the confirmed work runs, both buttons wait. */
  busy?: boolean;
  onConfirm: () => void;
  onCancel: () => void;
  children?: ReactNode;
}

/** For whoever asks without a view of its own there is `ask` in `session/questions.tsx`. */
export function ConfirmDialog({
  title,
  message,
  confirmLabel,
  cancelLabel,
  danger,
  busy,
  onConfirm,
  onCancel,
  children,
}: ConfirmDialogProps) {
  const t = useTranslation();
  const keys = useKeysOnPurpose();
  return (
    <Dialog
      title={title}
      line={message}
      layer="confirm"
      onClose={busy ? undefined : onCancel}
      actions={
        <>
          <Button tone="plain" size="large" disabled={busy} autoFocus={danger} {...keys} onClick={onCancel}>
            {cancelLabel ?? t('common.cancel')}
          </Button>
          <Button
            tone={danger ? 'danger' : 'accent'}
            size="large"
            busy={busy}
            autoFocus={!danger}
            {...keys}
            onClick={onConfirm}
          >
            {confirmLabel}
          </Button>
        </>
      }
    >
      {children}
    </Dialog>
  );
}
