import type { Assistant, AssistantState } from './assistant';
import type { RequestContext } from './requestContext';

/** What every section of the panel is given. */
export interface SectionProps {
  assistant: Assistant;
  state: AssistantState;
  context: RequestContext;
}
