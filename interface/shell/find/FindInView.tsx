import { ChevronDown, ChevronUp, Search, X } from 'lucide-react';
import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import type { Lorewick } from '../../../shared/bridge';
import { useTranslation } from '../../i18n';
import { IconButton, TextField } from '../../ui';
import { giveFocus } from '../../ui/giveFocus';
import { isFindShortcut } from '../../ui/shortcuts';
import styles from './FindInView.module.css';
import { createFinder, NOTHING_FOUND } from './finder';

const LONGEST_QUERY = 500;

/** The find bar. It searches the visible text of the whole window, and closes when the author goes to another page. */
export function FindInView({ scopeKey }: { scopeKey: string }) {
  const t = useTranslation();
  const bar = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const returnFocus = useRef<Element | null>(null);
  const [isOpen, setIsOpen] = useState(false);
  const [query, setQuery] = useState('');
  const [found, setFound] = useState(NOTHING_FOUND);
  const [finder] = useState(() => createFinder(() => bar.current, setFound));
  const hasFocus = () => bar.current?.contains(document.activeElement) === true;

  function change(text: string) {
    setQuery(text);
    finder.search(text);
  }

  function close() {
    const takesFocus = hasFocus();
    const visited = finder.takeVisited();
    change('');
    setIsOpen(false);
    const text = returnFocus.current;
    if (!takesFocus) return; // the author has already moved the focus, e.g. to another page
    giveFocus(text);
    // Puts the caret after the match that the author has stepped to.
    if (visited && text?.matches('[contenteditable="true"]') && text.contains(visited.endContainer))
      getSelection()?.collapse(visited.endContainer, visited.endOffset);
  }

  const shown = useRef(scopeKey);
  useEffect(() => {
    if (shown.current === scopeKey) return;
    shown.current = scopeKey;
    close();
  });
  useEffect(() => () => finder.stop(), [finder]);

  useEffect(() => {
    // Undefined in a plain browser, where the find bar works too.
    const host = window.lorewick as Lorewick | undefined;
    const platform = host?.platform ?? (navigator.platform.includes('Mac') ? 'darwin' : 'win32');
    const show = () => {
      // The find bar doesn't open while a dialog is open, which would cover it.
      if (document.querySelector('[aria-modal="true"]')) return;
      if (!bar.current?.contains(document.activeElement)) {
        returnFocus.current = document.activeElement;
        finder.takeVisited(); // discards the match of the last search: the author may have moved the caret since
      }
      // Renders at once: a hidden field can't be focused.
      flushSync(() => setIsOpen(true));
      field.current?.focus({ preventScroll: true });
      field.current?.select();
    };
    const onKeyDown = (event: globalThis.KeyboardEvent) => {
      if (!isFindShortcut(event, platform)) return;
      event.preventDefault();
      event.stopPropagation();
      show();
    };
    window.addEventListener('keydown', onKeyDown, true);
    const unsubscribe = host?.find.onOpen(show);
    return () => {
      window.removeEventListener('keydown', onKeyDown, true);
      unsubscribe?.();
    };
  }, [finder]);

  function handleKeyDown(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return;
    const isButton = event.target instanceof HTMLButtonElement;
    if (event.key === 'Escape') close();
    else if (event.key === 'Enter' && !isButton) finder.step(!event.shiftKey);
    else return;
    event.preventDefault();
    event.stopPropagation();
  }

  const isBlank = query.trim() === '';
  const step = (label: string, icon: typeof Search, forward: boolean) => (
    <IconButton
      icon={icon}
      label={label}
      disabled={isBlank}
      // A click leaves the focus in the search field.
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => finder.step(forward)}
    />
  );
  return (
    // biome-ignore lint/a11y/useSemanticElements: older screen readers don't know the search element
    <div
      ref={bar}
      role="search"
      aria-label={t('common.findInView')}
      hidden={!isOpen}
      onKeyDown={handleKeyDown}
      className={styles.bar}
    >
      <TextField
        ref={field}
        label={t('common.findInView')}
        hideLabel
        icon={Search}
        placeholder={t('common.findInView')}
        autoComplete="off"
        spellCheck={false}
        maxLength={LONGEST_QUERY}
        value={query}
        onChange={change}
        error={found.hasFailed && t('common.findFailed')}
        className={styles.field}
      />
      <span aria-live="polite" className={styles.count}>
        {found.active}/{found.total}
      </span>
      {step(t('common.findPrevious'), ChevronUp, false)}
      {step(t('common.findNext'), ChevronDown, true)}
      <IconButton icon={X} label={t('common.close')} onClick={close} />
    </div>
  );
}
