import { Box, Plus } from 'lucide-react';
import { useEffect, useLayoutEffect, useMemo, useState } from 'react';
import { useTranslation } from '../../i18n';
import { useStore } from '../../session/observable';
import type { EntityPageProperties, SessionCallbacks } from '../../session/pageProperties';
import { useStoryList } from '../../session/storyLists';
import { useUnsavedForm } from '../../session/unsavedWork';
import { Button, PageHead, Select, StatusCallout } from '../../ui';
import page from '../../ui/pages.module.css';
import { useScrollRestoration } from '../characters/useScrollRestoration';
import { DraftLeaveDialog } from '../DraftLeaveDialog';
import { CreateItemDialog } from './CreateItemDialog';
import { ItemEditor } from './ItemEditor';
import { ItemsList } from './ItemsList';
import { ALL_ITEM_BOOKS, itemsForBookFilter } from './itemLists';
import styles from './items.module.css';
import { ItemsScreen } from './itemsScreen';
import { useItemConnections } from './useItemConnections';

export interface ItemsWorkspaceProperties extends EntityPageProperties {
  initialBookId: string | null;
  onBookChange(bookId: string): void;
  onNavigate: SessionCallbacks['onLinkNavigate'];
}

/** The items page: a list, and an editor for each item. */
export function ItemsWorkspace({
  projectId,
  documents,
  initialBookId,
  onBookChange,
  focusEntityId,
  onEntityFocusHandled,
  onNavigate,
}: ItemsWorkspaceProperties) {
  const t = useTranslation();
  const [screen] = useState(() => new ItemsScreen());
  const state = useStore(screen.store, (shown) => shown);
  const { scope, selectedId, isBusy, created } = state;
  const list = useStoryList('item', projectId);
  const error = state.error || (list.hasFailed ? 'items.loadFailed' : '');

  const books = useMemo(
    () => documents.filter((document) => document.projectId === projectId && document.type === 'manuscript'),
    [documents, projectId],
  );
  useLayoutEffect(() =>
    screen.follow({ projectId, initialBookId, bookIds: books.map(({ id }) => id), onBookChange, t }),
  );
  useUnsavedForm(screen);
  useEffect(() => screen.leave, [screen]);
  useEffect(screen.refresh, [screen, list.isFresh]);

  const items = useMemo(
    () =>
      itemsForBookFilter(
        list.value ?? [],
        projectId,
        scope,
        books.map(({ id }) => id),
      ),
    [list.value, projectId, scope, books],
  );
  const selected = items.find(({ id }) => id === selectedId);
  const connections = useItemConnections(projectId, documents, items);

  const scrollRestoration = useScrollRestoration(selected?.id ?? null);
  const open = (id: string) => {
    scrollRestoration.save();
    screen.select(id);
  };

  const isHere = focusEntityId !== null && items.some(({ id }) => id === focusEntityId);
  useEffect(() => {
    if (!isHere) return;
    open(focusEntityId);
    onEntityFocusHandled();
  }, [screen, isHere, focusEntityId]);

  return (
    <div ref={scrollRestoration.list} className={page.content}>
      <PageHead icon={Box} eyebrow={t('storyBible.characters.workspaceEyebrow')} title={t('items.title')}>
        <Select
          hideLabel
          label={t('items.book')}
          value={scope}
          disabled={isBusy}
          onChange={(chosen) => {
            screen.chooseScope(chosen);
            // Choosing a book closes the open item. The list then starts at its top, not where the author left it.
            if (screen.store.getState().selectedId === null) scrollRestoration.returnTo('select');
          }}
          options={[
            ...(books.length === 0 ? [{ value: '', label: t('items.chooseBook') }] : []),
            { value: ALL_ITEM_BOOKS, label: t('items.allBooks') },
            ...books.map(({ id, title }) => ({ value: id, label: title })),
          ]}
          className={styles.book}
        />
        <Button
          tone={selected ? 'ghost' : 'accent'}
          icon={Plus}
          disabled={books.length === 0 || isBusy}
          onClick={() => {
            scrollRestoration.save();
            screen.openCreate();
          }}
        >
          {t('items.new')}
        </Button>
      </PageHead>
      {error && !created.isOpen && (
        <StatusCallout variant="error" className={styles.error}>
          {t(error)}
        </StatusCallout>
      )}
      <div hidden={selected !== undefined}>
        <ItemsList
          {...{ screen, state, items, books, connections }}
          isLoading={list.isLoading}
          onOpen={open}
        />
      </div>
      {selected && <ItemEditor {...{ screen, state, documents, onNavigate }} item={selected} />}
      {created.isOpen && <CreateItemDialog {...{ screen, state, projectId, books }} />}
      {state.pending && (
        <DraftLeaveDialog
          entity="items"
          busy={isBusy}
          error={state.error && t(state.error)}
          onSave={() => void screen.saveAndLeave()}
          onDiscard={screen.discardAndLeave}
          onStay={screen.stay}
        />
      )}
    </div>
  );
}
