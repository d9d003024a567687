import { type Translator, useTranslation } from '../../i18n';
import { getLocalizedSearchResultLabel, getLocalizedWorkspaceSearchHint } from '../../i18n/labels/navigation';
import { SegmentedControl } from '../../ui';
import styles from './SearchBox.module.css';
import type { SearchScope } from './searchSources';
import type { WorkspaceSearchResult } from './searchWorkspace';

export const searchRowId = (searchId: string, index: number) => `${searchId}-${index}`;

/** The list of results below the search field, which keeps the focus. */
export function SearchResults({
  id,
  results,
  isComplete,
  scope,
  selected,
  onScopeChange,
  onPoint,
  onChoose,
}: {
  /** The prefix of element ids, shared with the search field. */
  id: string;
  results: readonly WorkspaceSearchResult[];
  isComplete: boolean;
  scope: SearchScope;
  selected: number;
  onScopeChange(scope: SearchScope): void;
  onPoint(index: number): void;
  onChoose(result: WorkspaceSearchResult): void;
}) {
  const t = useTranslation();
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: a press here leaves the focus in the field
    <div className={styles.results} data-search-results onMouseDown={(event) => event.preventDefault()}>
      <div className={styles.head}>
        <span className="caps">{t('nav.searchIn')}</span>
        <SegmentedControl
          label={t('nav.searchIn')}
          value={scope}
          onChange={onScopeChange}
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
            id={searchRowId(id, index)}
            role="option"
            tabIndex={-1}
            aria-selected={index === selected}
            className={styles.row}
            onPointerMove={() => index !== selected && onPoint(index)}
            onClick={() => onChoose(result)}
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
  );
}

function secondaryText(result: WorkspaceSearchResult, scope: SearchScope, t: Translator): string | null {
  const { kind, matchHint, projectName, subtitle } = result;
  if (matchHint) return getLocalizedWorkspaceSearchHint(matchHint, t);
  if (scope === 'workspace' && projectName) return projectName;
  // Translates a character's role or a location's type: both are stored as keys of the translations.
  const labels = { character: 'storyBible.roles', location: 'storyBible.locationTypes' }[kind as string];
  return subtitle && labels ? t(`${labels}.${subtitle.replace(' ', '_')}`).toLocaleLowerCase() : subtitle;
}
