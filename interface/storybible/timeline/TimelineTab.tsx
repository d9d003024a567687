import { Clock, Download, Plus } from 'lucide-react';
import { useDeferredValue, useMemo, useRef, useState } from 'react';
import { useTranslation } from '../../i18n';
import type { EntityPageProperties, Gets } from '../../session/pageProperties';
import { useStoryList } from '../../session/storyLists';
import { Button, EmptyState, IconButton, Select, useOnce } from '../../ui';
import { useToast } from '../../ui/toasts';
import { downloadStoryBibleJson, storyBibleFilename } from '../export/download';
import { buildStoryBibleExportBundleV2 } from '../export/storyBibleBundle';
import { RecordPanes } from '../records/RecordPanes';
import records from '../records/records.module.css';
import { useRecordScreen } from '../records/useRecordScreen';
import { StoryBibleSearchBar } from './StoryBibleSearchBar';
import { TimelineEventForm } from './TimelineEventForm';
import { TimelineList } from './TimelineList';
import styles from './timeline.module.css';
import {
  createEvent,
  importanceOptions,
  matchesManuscriptScope,
  reorderEvents,
  timelineKind,
  visibleEvents,
} from './timelineEvents';

export interface TimelineTabProperties
  extends EntityPageProperties,
    Gets<'onLinkNavigate' | 'onOpenDocument' | 'onOpenGraph'> {
  manuscriptId: string | null;
  entityLinksEnabled: boolean;
}

/** The events of a story in the author's order, and the chosen one in a form. */
export function TimelineTab(properties: TimelineTabProperties) {
  const { projectId, manuscriptId, documents, focusEntityId } = properties;
  const t = useTranslation();
  const text = (key: string) => t(`storyBible.timeline.${key}`);
  const { showToast } = useToast();
  const loaded = useStoryList('timeline_event', projectId);
  const events = loaded.value ?? NO_EVENTS;
  const hasImages = events.some(({ imageMediaId }) => imageMediaId !== null);
  const media = useStoryList('media', hasImages ? projectId : null);

  const [filter, setFilter] = useState({ search: '', importance: '', book: manuscriptId ?? 'all' });
  const [lastBook, setLastBook] = useState(manuscriptId);
  if (manuscriptId !== lastBook) {
    setLastBook(manuscriptId);
    if (manuscriptId !== null) setFilter({ ...filter, book: manuscriptId });
  }
  // Who asks for an event sees it, whatever the list was narrowed down to.
  const [lastFocusId, setLastFocusId] = useState<string | null>(null);
  if (focusEntityId !== lastFocusId) {
    setLastFocusId(focusEntityId);
    if (focusEntityId) setFilter({ search: '', importance: '', book: manuscriptId ?? 'all' });
  }
  // A letter in the search field appears at once, the list a moment later.
  const drawn = useDeferredValue(filter);
  const visible = useMemo(
    () => visibleEvents(events, { manuscriptId, ...drawn }),
    [events, manuscriptId, drawn],
  );
  const importances = useMemo(() => importanceOptions(events), [events]);
  const books = documents.filter(({ type }) => type === 'manuscript');

  const screen = useRecordScreen({
    ...properties,
    ...{ kind: timelineKind, loaded, visible },
    texts: {
      saveFailed: text('couldNotSave'),
      deleted: text('deleted'),
      deleteFailed: text('couldNotDelete'),
    },
  });
  const { selected, editing } = screen;
  const add = useOnce(() =>
    screen.add(() => {
      setFilter({ ...filter, search: '', importance: '' }); // the new event matches neither
      return createEvent({ projectId, manuscriptId }, text('untitled'), events.length);
    }),
  );

  const orders = useRef(0);
  /** Shown before the host has it: the next step starts from here. */
  async function reorder(id: string, beforeId: string) {
    if (!loaded.isFresh) return;
    const changed = reorderEvents(events, id, beforeId);
    loaded.replace(changed);
    orders.current += 1;
    const order = orders.current;
    try {
      const orderedIds = changed.map((event) => event.id);
      const answer = await window.lorewick.timeline.reorder({ projectId, orderedIds });
      if (order === orders.current) loaded.replace(answer);
    } catch {
      showToast(t('common.saveFailed'), 'error');
      void loaded.reload();
    }
  }

  async function exportStory() {
    const { characters, locations, secrets, organizations, links } = window.lorewick;
    try {
      const [people, places, hidden, groups, relations] = await Promise.all([
        characters.list(projectId),
        locations.list(projectId),
        secrets.list(projectId),
        organizations.list(projectId),
        links.listProject(projectId),
      ]);
      const bundle = buildStoryBibleExportBundleV2({
        characters: people,
        locations: places,
        timelineEvents: events,
        secrets: hidden,
        organizations: groups,
        links: relations,
      });
      downloadStoryBibleJson(bundle, storyBibleFilename(bundle));
      showToast(t('storyBible.exportImport.exported'), 'success');
    } catch {
      showToast(t('common.error'), 'error');
    }
  }

  const remove = () => {
    if (!selected) return;
    const question = t('storyBible.shared.deleteConfirm', { name: selected.title });
    const request = () => window.lorewick.timeline.delete({ eventId: selected.id });
    void screen.remove(question, request, (left) =>
      left.find((event) => matchesManuscriptScope(event.manuscriptId, manuscriptId)),
    );
  };

  return (
    <RecordPanes
      loaded={loaded}
      loadingLabel={t('storyBible.loading.events')}
      list={
        <>
          <div className={records.count}>
            <p role="status" className="meta number">
              {t(`storyBible.shared.${visible.length === 1 ? 'eventCount' : 'eventCountPlural'}`, {
                count: visible.length,
              })}
            </p>
            <IconButton
              icon={Download}
              label={t('storyBible.exportImport.exportStoryBible')}
              data-tooltip={t('storyBible.exportImport.exportJson')}
              onClick={() => void exportStory()}
            />
            <Button size="small" icon={Plus} onClick={add}>
              {t('storyBible.shared.add')}
            </Button>
          </div>
          <div className={styles.filters}>
            <StoryBibleSearchBar
              value={filter.search}
              placeholder={text('searchPlaceholder')}
              onChange={(search) => setFilter({ ...filter, search })}
            />
            <Select
              hideLabel
              label={t('storyBible.fields.importance')}
              value={filter.importance}
              onChange={(importance) => setFilter({ ...filter, importance })}
              options={[
                { value: '', label: text('allImportance') },
                ...importances.map((value) => ({ value, label: value })),
              ]}
            />
            {manuscriptId === null && books.length > 0 && (
              <Select
                hideLabel
                label={t('storyBible.shared.books')}
                value={filter.book}
                onChange={(book) => setFilter({ ...filter, book })}
                options={[
                  { value: 'all', label: t('storyBible.shared.allBooks') },
                  { value: 'series', label: t('storyBible.shared.seriesWide') },
                  ...books.map(({ id, title }) => ({ value: id, label: title })),
                ]}
              />
            )}
          </div>
          {visible.length === 0 ? (
            <EmptyState icon={Clock}>
              {text(drawn.search || drawn.importance ? 'emptyList' : 'noneYet')}
            </EmptyState>
          ) : (
            <TimelineList
              events={visible}
              mediaAssets={media.value}
              selectedId={screen.selectedId}
              onSelect={screen.select}
              onReorder={(id, beforeId) => void reorder(id, beforeId)}
            />
          )}
        </>
      }
    >
      {selected && editing ? (
        <TimelineEventForm {...properties} {...{ editing, screen }} event={selected} onDelete={remove} />
      ) : (
        loaded.isFresh && (
          <EmptyState icon={Clock} className={records.unselected}>
            {text('emptyDetail')}
          </EmptyState>
        )
      )}
    </RecordPanes>
  );
}

const NO_EVENTS: never[] = [];
