import { Search } from 'lucide-react';
import { type FocusEvent, type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import { type Translator, useTranslation } from '../../i18n';
import {
  getLocalizedSearchResultLabel,
  getLocalizedWorkspaceSearchHint,
  getSearchPlaceholder,
} from '../../i18n/labels/navigation';
import { SegmentedControl, TextField, useEscape } from '../../ui';
import { isSearchShortcut, SHORTCUTS } from '../../ui/shortcuts';
import { focusPage } from '../frame/lostFocus';
import { useSession, useSessionState } from '../useSession';
import { useTerms } from '../useTerms';
import { openSearchResult } from './openSearchResult';
import styles from './SearchBox.module.css';
import type { SearchScope } from './searchSources';
import type { WorkspaceSearchResult } from './searchWorkspace';
import { useWorkspaceSearch } from './useWorkspaceSearch';

/** Finds anything in the project, or in all of them, and goes there. */
export function SearchBox() {
  const t = useTranslation();
  const terms = useTerms();
  const session = useSession();
  const isReady = useSessionState((state) => state.workspaceReady);
  const id = useId();
  const box = useRef<HTMLDivElement>(null);
  const input = useRef<HTMLInputElement>(null);
  const returnFocus = useRef<HTMLElement | null>(null);
  const [query, setQuery] = useState('');
  const [scope, setScope] = useState<SearchScope>('project');
  const [isOpen, setIsOpen] = useState(false);
  const { results, isCurrent, isComplete } = useWorkspaceSearch(query, scope, isOpen);
  /** Enter was pressed before the results had caught up with the text: they may still be those of its first letters. */
  const [enteredQuery, setEnteredQuery] = useState<string | null>(null);

  // A choice belongs to the list it was made in: another query or another length starts again at the top.
  const list = `${results.length} ${query}`;
  const [choice, setChoice] = useState({ list, index: 0 });
  const selected = choice.list === list ? choice.index : 0;
  const isListShown = isOpen && query.trim() !== '';
  const rowId = (index: number) => `${id}-${index}`;

  function close() {
    setIsOpen(false);
    returnFocus.current = null;
  }

  function closeAndReturn() {
    const before = returnFocus.current;
    close();
    if (before?.isConnected) before.focus({ preventScroll: true });
    else focusPage();
  }
  useEscape(closeAndReturn, isOpen);

  useEffect(() => {
    const open = (event: globalThis.KeyboardEvent) => {
      if (!isSearchShortcut(event)) return;
      event.preventDefault();
      // Behind a dialog the field could not be seen.
      if (document.querySelector('[aria-modal="true"]')) return;
      input.current?.focus();
      input.current?.select();
    };
    window.addEventListener('keydown', open);
    return () => window.removeEventListener('keydown', open);
  }, []);

  useEffect(() => {
    if (!isOpen) return;
    const closeOutside = ({ target }: PointerEvent) => {
      if (target instanceof Node && box.current?.contains(target)) return;
      setIsOpen(false);
      returnFocus.current = null;
    };
    document.addEventListener('pointerdown', closeOutside, true);
    return () => document.removeEventListener('pointerdown', closeOutside, true);
  }, [isOpen]);

  const isInside = (element: EventTarget | null) =>
    element instanceof Node && box.current?.contains(element) === true;

  function handleFocus({ relatedTarget }: FocusEvent) {
    setIsOpen(true);
    if (relatedTarget instanceof HTMLElement && !isInside(relatedTarget)) returnFocus.current = relatedTarget;
  }

  /** Left with the Tab key, an open search would go on taking Escape from the page. */
  function handleBlur({ relatedTarget }: FocusEvent) {
    if (relatedTarget && !isInside(relatedTarget)) close();
  }

  const handleSelectResult = (result: WorkspaceSearchResult) =>
    void openSearchResult(session, result, () => {
      setQuery('');
      close();
      focusPage();
    });

  useEffect(() => {
    if (enteredQuery === null) return;
    const isWanted = isOpen && enteredQuery === query;
    const first = isCurrent ? results[0] : undefined;
    if (isWanted && !first && !isComplete) return;
    setEnteredQuery(null);
    if (isWanted && first) handleSelectResult(first);
  });

  function handleInputKeyDown(event: KeyboardEvent) {
    if (!isListShown || event.nativeEvent.isComposing) return;
    if (event.key === 'Enter' && !isCurrent) {
      setEnteredQuery(query);
      return;
    }
    if (results.length === 0) return;
    const step = { ArrowDown: 1, ArrowUp: -1, Enter: 0 }[event.key];
    if (step === undefined) return;
    event.preventDefault();
    const index = Math.max(0, Math.min(results.length - 1, selected + step));
    const result = results[index];
    if (event.key === 'Enter' && result) handleSelectResult(result);
    else setChoice({ list, index });
    document.getElementById(rowId(index))?.scrollIntoView?.({ block: 'nearest' });
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only watches the focus leave
    <div ref={box} className={styles.box} onBlur={handleBlur}>
      <TextField
        ref={input}
        label={t('common.search')}
        hideLabel
        icon={Search}
        end={<kbd className={styles.keys}>{SHORTCUTS.search}</kbd>}
        className={styles.field}
        placeholder={getSearchPlaceholder(terms, t)}
        // The first workspace brings views of its own: what is typed before would be gone with this one.
        readOnly={!isReady}
        value={query}
        onChange={(text) => {
          setQuery(text);
          setIsOpen(true);
        }}
        onFocus={handleFocus}
        onKeyDown={handleInputKeyDown}
        role="combobox"
        autoComplete="off"
        spellCheck={false}
        aria-expanded={isListShown}
        aria-controls={`${id}-list`}
        aria-activedescendant={isListShown && results.length > 0 ? rowId(selected) : undefined}
      />
      {isListShown && (
        // biome-ignore lint/a11y/noStaticElementInteractions: a press here leaves the focus in the field
        <div className={styles.results} data-search-results onMouseDown={(event) => event.preventDefault()}>
          <div className={styles.head}>
            <span className="caps">{t('nav.searchIn')}</span>
            <SegmentedControl
              label={t('nav.searchIn')}
              value={scope}
              onChange={setScope}
              options={[
                { value: 'project', label: t('nav.thisProject') },
                { value: 'workspace', label: t('nav.allProjects') },
              ]}
            />
          </div>
          {results.length === 0 && isComplete && (
            <p role="status" className={styles.none}>
              {t('nav.noMatchingResults')}
            </p>
          )}
          <div role="listbox" id={`${id}-list`} aria-label={t('common.search')} className={styles.list}>
            {results.map((result, index) => (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the field has the focus and the keys
              <div
                key={`${result.kind} ${result.id}`}
                id={rowId(index)}
                role="option"
                tabIndex={-1}
                aria-selected={index === selected}
                className={styles.row}
                onPointerMove={() => index !== selected && setChoice({ list, index })}
                onClick={() => handleSelectResult(result)}
              >
                <b>{result.title}</b>
                <small>
                  {[getLocalizedSearchResultLabel(result, t), secondaryText(result, scope, t)]
                    .filter(Boolean)
                    .join(' · ')}
                </small>
              </div>
            ))}
          </div>
        </div>
      )}
    </div>
  );
}

function secondaryText(result: WorkspaceSearchResult, scope: SearchScope, t: Translator): string | null {
  const { kind, matchHint, projectName, subtitle } = result;
  if (matchHint) return getLocalizedWorkspaceSearchHint(matchHint, t);
  if (scope === 'workspace' && projectName) return projectName;
  // Roles and kinds of places are stored as keys.
  const labels = { character: 'storyBible.roles', location: 'storyBible.locationTypes' }[kind as string];
  return subtitle && labels ? t(`${labels}.${subtitle.replace(' ', '_')}`).toLocaleLowerCase() : subtitle;
}
