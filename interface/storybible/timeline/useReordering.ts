import { useRef } from 'react';
import type { TimelineEventRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import type { ShownList } from '../../session/storyLists';
import { useToast } from '../../ui/toasts';
import { reorderEvents } from './timelineEvents';

/** Optimistic update: moves an event right before another one, and shows the new order before the host has saved it. */
export function useReordering(projectId: string, loaded: ShownList<TimelineEventRecord>) {
  const t = useTranslation();
  const { showToast } = useToast();
  const requests = useRef(0);
  return async (id: string, beforeId: string) => {
    if (!loaded.isFresh) return;
    const changed = reorderEvents(loaded.value ?? [], id, beforeId);
    loaded.replace(changed);
    requests.current += 1;
    const request = requests.current;
    try {
      const orderedIds = changed.map((event) => event.id);
      const answer = await window.lorewick.timeline.reorder({ projectId, orderedIds });
      if (request === requests.current) loaded.replace(answer);
    } catch {
      showToast(t('common.saveFailed'), 'error');
      void loaded.reload();
    }
  };
}
