import { isLinkEntityType, type LinkEntityType } from '../../../shared/records';

interface EntityIdentity {
  type: LinkEntityType;
  id: string;
}

const readEditorEntityIdentity = (entityType: unknown, entityId: unknown): EntityIdentity | null =>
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

/** The mention that was clicked, or that has the focus while Enter or Space is pressed. */
export function activatedMention(event: MouseEvent | KeyboardEvent): Element | null {
  const target = event.target instanceof Text ? event.target.parentElement : event.target;
  if (!(target instanceof Element)) return null;
  const isKey = event instanceof KeyboardEvent;
  if (isKey && (target !== document.activeElement || !['Enter', ' '].includes(event.key))) return null;
  return isKey && !target.matches('[data-entity-mention]')
    ? null
    : target.closest('[data-entity-mention="true"]');
}

/**
 * Opens the record of a mention that was clicked, or that has the focus while Enter or Space is pressed. Returns
 * whether it did: the editor then ignores the event.
 */
export function followMention(event: MouseEvent | KeyboardEvent, open: (type: string, id: string) => void) {
  const entity = readClickedEditorEntity(activatedMention(event));
  if (!entity) return false;
  event.preventDefault();
  open(entity.type, entity.id);
  return true;
}
