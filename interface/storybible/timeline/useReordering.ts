import { useRef } from 'react';
import type { TimelineEventRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import type { ShownList } from '../../session/storyLists';
import { useToast } from '../../ui/toasts';
import { reorderEvents } from './timelineEvents';

/** Moves an event in front of another. It is shown before the host has it: the next step starts from here. */
export function useReordering(projectId: string, loaded: ShownList<TimelineEventRecord>) {
  const t = useTranslation();
  const { showToast } = useToast();
  const orders = useRef(0);
  return async (id: string, beforeId: string) => {
    if (!loaded.isFresh) return;
    const changed = reorderEvents(loaded.value ?? [], id, beforeId);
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
  };
}
