import { Clock, Download, Plus } from 'lucide-react';
import { useDeferredValue, useMemo } from 'react';
import { useTranslation } from '../../i18n';
import type { EntityPageProperties, Gets } from '../../session/pageProperties';
import { useStoryList } from '../../session/storyLists';
import { Button, EmptyState, IconButton, useOnce } from '../../ui';
import { useToast } from '../../ui/toasts';
import { downloadWholeStory } from '../export/download';
import { RecordPanes } from '../records/RecordPanes';
import records from '../records/records.module.css';
import { useRecordScreen } from '../records/useRecordScreen';
import { TimelineEventForm } from './TimelineEventForm';
import { TimelineFilters } from './TimelineFilters';
import { TimelineList } from './TimelineList';
import { createEvent, timelineKind, visibleEvents } from './timelineEvents';
import { useReordering } from './useReordering';
import { useTimelineFilter } from './useTimelineFilter';

export interface TimelineTabProperties
  extends EntityPageProperties,
    Gets<'onLinkNavigate' | 'onOpenDocument' | 'onOpenGraph'> {
  manuscriptId: string | null;
  entityLinksEnabled: boolean;
}

/** The timeline page: the list of events, and the selected one in a form. */
export function TimelineTab(properties: TimelineTabProperties) {
  const { projectId, manuscriptId, documents, focusEntityId } = properties;
  const t = useTranslation();
  const text = (key: string) => t(`storyBible.timeline.${key}`);
  const { showToast } = useToast();
  const loaded = useStoryList('timeline_event', projectId);
  const events = loaded.value ?? NO_EVENTS;
  const hasImages = events.some(({ imageMediaId }) => imageMediaId !== null);
  const media = useStoryList('media', hasImages ? projectId : null);

  const requested = events.find(({ id }) => id === focusEntityId) ?? null;
  const [filter, setFilter] = useTimelineFilter(manuscriptId, requested);
  // Deferred, so that typing into the search field stays fast while the list re-renders.
  const drawn = useDeferredValue(filter);
  const visible = useMemo(() => visibleEvents(events, drawn), [events, drawn]);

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
      // Resets filters that could hide the new event, unless the author has changed the filters meanwhile.
      setFilter((now) => (now === filter ? { ...filter, search: '', importance: '' } : now));
      const bookId = ['all', 'series'].includes(filter.book) ? null : filter.book;
      return createEvent({ projectId, manuscriptId: bookId }, text('untitled'), events.length);
    }),
  );

  const reorder = useReordering(projectId, loaded);

  const exportStory = () =>
    downloadWholeStory(projectId).then(
      () => showToast(t('storyBible.exportImport.exported'), 'success'),
      () => showToast(t('common.error'), 'error'),
    );

  const keepVisible = (manuscriptId: string | null) => {
    if (selected && visibleEvents([{ ...selected, manuscriptId }], filter).length === 0)
      setFilter({ ...filter, book: 'all' });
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
          <TimelineFilters {...{ filter, events, documents }} onChange={setFilter} />
          {visible.length === 0 ? (
            <EmptyState icon={Clock}>{text(events.length > 0 ? 'emptyList' : 'noneYet')}</EmptyState>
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
        <TimelineEventForm
          {...properties}
          {...{ editing, screen }}
          event={selected}
          onBookChange={keepVisible}
          onDelete={() => void screen.remove((eventId) => window.lorewick.timeline.delete({ eventId }))}
        />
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
