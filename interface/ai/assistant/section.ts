import type { Assistant, AssistantState } from './assistant';
import type { Place } from './place';

/** What every section of the panel is given. */
export interface SectionProps {
  assistant: Assistant;
  state: AssistantState;
  place: Place;
}
