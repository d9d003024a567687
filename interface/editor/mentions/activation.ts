import { isLinkEntityType, type LinkEntityType } from '../../../shared/records';

export interface EntityIdentity {
  type: LinkEntityType;
  id: string;
}

export const readEditorEntityIdentity = (entityType: unknown, entityId: unknown): EntityIdentity | null =>
  isLinkEntityType(entityType) && typeof entityId === 'string' && entityId !== ''
    ? { type: entityType, id: entityId }
    : null;

/** The record whose mention was clicked, be it the span or the text in it. */
export function readClickedEditorEntity(target: EventTarget | null): EntityIdentity | null {
  const element = target instanceof Text ? target.parentElement : target;
  if (!(element instanceof Element)) return null;
  const mention = element.closest('[data-entity-mention="true"]');
  return readEditorEntityIdentity(
    mention?.getAttribute('data-entity-type'),
    mention?.getAttribute('data-entity-id'),
  );
}

/**
 * Opens the record of a mention that was clicked, or that has the focus while Enter or Space is pressed. Answers true
 * when it did: the event is then no longer the editor's.
 */
export function followMention(event: MouseEvent | KeyboardEvent, open: (type: string, id: string) => void) {
  const { target } = event;
  if (event instanceof KeyboardEvent) {
    const isFocused = target instanceof Element && target === document.activeElement;
    if (!isFocused || !target.matches('[data-entity-mention]') || !['Enter', ' '].includes(event.key))
      return false;
  }
  const entity = readClickedEditorEntity(target);
  if (!entity) return false;
  event.preventDefault();
  open(entity.type, entity.id);
  return true;
}
