/*
 * Renders a search field, a button and, while the query is more than whitespace, a list of
 * results. No state is kept here: the query and its matches come from the parent, and edits and
 * choices go back through callbacks. Enter and the button both choose the first match, and a click
 * on a row chooses that row's node.
 */
import type { KeyboardEvent } from 'react';
import type { GraphNode } from '../../shared/records';
import { useTranslation } from '../i18n';
import { Button, List, Row, SearchField } from '../ui';
import { keyOf } from './filter';
import styles from './GraphViewPage.module.css';

/**
 * Cuts the rows only; the list's label still counts all matches.
 */
const MOST_RESULTS = 12;

interface GraphSearchProperties {
  query: string;
  onChange(query: string): void;
  matches: GraphNode[];
  describeTypeAndBooks(node: GraphNode): string;
  onChoose(node: GraphNode): void;
}

export function GraphSearch({
  query,
  onChange,
  matches,
  describeTypeAndBooks,
  onChoose,
}: GraphSearchProperties) {
  const t = useTranslation();
  const [first] = matches;
  const chooseFirst = () => first && onChoose(first);

  function onKeyDown(event: KeyboardEvent) {
    // An Enter that confirms text still being composed in an input method must not choose a node.
    if (event.key === 'Enter' && !event.nativeEvent.isComposing) chooseFirst();
    // With an empty query there is nothing to clear, so Escape keeps its default effect.
    if (event.key !== 'Escape' || !query) return;
    event.preventDefault();
    onChange('');
  }

  return (
    <div className={styles.search}>
      <SearchField
        label={t('misc.graphView.searchPlaceholder')}
        value={query}
        onChange={onChange}
        onKeyDown={onKeyDown}
      />
      <Button disabled={!first} onClick={chooseFirst}>
        {t('misc.graphView.focus')}
      </Button>
      {query.trim() && (
        <List label={t('misc.graphView.searchResults', { count: matches.length })} className={styles.results}>
          {first ? (
            matches.slice(0, MOST_RESULTS).map((node) => (
              <Row key={keyOf(node)} detail={describeTypeAndBooks(node)} onClick={() => onChoose(node)}>
                {node.label}
              </Row>
            ))
          ) : (
            <p className={styles.nothing}>{t('misc.graphView.noSearchResults')}</p>
          )}
        </List>
      )}
    </div>
  );
}
