import type { Assistant, AssistantState } from './assistant';
import type { Place } from './place';

/** What every section of the panel is given. */
export interface SectionProps {
  assistant: Assistant;
  state: AssistantState;
  place: Place;
}

/** For what appears on request: it may be outside the visible part of the rail. */
export const reveal = (element: HTMLElement | null): void => element?.scrollIntoView({ block: 'nearest' });
