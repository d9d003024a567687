import { Search } from 'lucide-react';
import { type KeyboardEvent, useEffect, useId, useState } from 'react';
import { useTranslation } from '../../i18n';
import { getSearchPlaceholder } from '../../i18n/labels/navigation';
import { TextField } from '../../ui';
import { SHORTCUTS } from '../../ui/shortcuts';
import { focusPage } from '../frame/lostFocus';
import { useSession, useSessionState } from '../useSession';
import { useTerms } from '../useTerms';
import { openSearchResult } from './openSearchResult';
import styles from './SearchBox.module.css';
import { SearchResults, searchRowId } from './SearchResults';
import type { SearchScope } from './searchSources';
import type { WorkspaceSearchResult } from './searchWorkspace';
import { useSearchOpening } from './useSearchOpening';
import { useWorkspaceSearch } from './useWorkspaceSearch';

/** The search field in the top bar: finds records of the project, or of all projects, and opens them. */
export function SearchBox() {
  const t = useTranslation();
  const terms = useTerms();
  const session = useSession();
  const isReady = useSessionState((state) => state.workspaceReady);
  const id = useId();
  const { box, input, isOpen, open, close, ...focus } = useSearchOpening();
  const [query, setQuery] = useState('');
  const [scope, setScope] = useState<SearchScope>('project');
  const { results, isCurrent, isComplete } = useWorkspaceSearch(query, scope, isOpen);
  /** The query, if Enter was pressed before its results were there: the first result opens as soon as it is found. */
  const [enteredQuery, setEnteredQuery] = useState<string | null>(null);

  // The selected row applies to one list. With another query or number of results, the first row is selected again.
  const list = `${results.length} ${query}`;
  const [choice, setChoice] = useState({ list, index: 0 });
  const selected = choice.list === list ? choice.index : 0;
  const isListShown = isOpen && query.trim() !== '';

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
    document.getElementById(searchRowId(id, index))?.scrollIntoView?.({ block: 'nearest' });
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only observes the focus
    <div ref={box} className={styles.box} onBlur={focus.onBlur}>
      <TextField
        ref={input}
        label={t('common.search')}
        hideLabel
        icon={Search}
        end={<kbd className={styles.keys}>{SHORTCUTS.search}</kbd>}
        className={styles.field}
        placeholder={getSearchPlaceholder(terms, t)}
        // Loading the workspace remounts this component: text typed before would be lost.
        readOnly={!isReady}
        value={query}
        onChange={(text) => {
          setQuery(text);
          open();
        }}
        onFocus={focus.onFocus}
        onKeyDown={handleInputKeyDown}
        role="combobox"
        autoComplete="off"
        spellCheck={false}
        aria-expanded={isListShown}
        aria-controls={`${id}-list`}
        aria-activedescendant={isListShown && results.length > 0 ? searchRowId(id, selected) : undefined}
      />
      {isListShown && (
        <SearchResults
          {...{ id, results, isComplete, scope, selected }}
          onScopeChange={setScope}
          onPoint={(index) => setChoice({ list, index })}
          onChoose={handleSelectResult}
        />
      )}
    </div>
  );
}
