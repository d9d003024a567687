import type { Assistant, AssistantState } from './assistant';
import type { RequestContext } from './requestContext';

/** The properties of each section of the AI assistant's panel. */
export interface SectionProps {
  assistant: Assistant;
  state: AssistantState;
  context: RequestContext;
}
