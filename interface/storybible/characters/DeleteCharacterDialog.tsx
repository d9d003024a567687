/*
 * Asks for confirmation before a character is deleted, and tells how many links touch it.
 * Confirming deletes the character and hands the remaining ones to the parent, while a failure
 * leaves the dialog open with an error, ready for another try.
 */
import { useState } from 'react';
import type { CharacterRecord, LinkRecord } from '../../../shared/records';
import { useTranslation } from '../../i18n';
import { ConfirmDialog, StatusCallout } from '../../ui';

export function DeleteCharacterDialog({
  character,
  links,
  onCancel,
  onDeleted,
}: {
  character: CharacterRecord;
  /** All links of the project. */
  links: readonly LinkRecord[];
  onCancel(): void;
  /** Gets the remaining characters. */
  onDeleted(characters: CharacterRecord[]): void;
}) {
  const t = useTranslation();
  const text = (key: string, values?: Record<string, string | number>) =>
    t(`storyBible.characters.${key}`, values);
  const { id, name } = character;
  const [isDeleting, setDeleting] = useState(false);
  const [hasFailed, setFailed] = useState(false);
  const isEnd = (type: string, end: string) => type === 'character' && end === id;
  // Filters whole links, so one that has this character at both ends counts once.
  const { length: count } = links.filter(
    ({ sourceType, sourceId, targetType, targetId }) =>
      isEnd(sourceType, sourceId) || isEnd(targetType, targetId),
  );

  async function remove() {
    setDeleting(true);
    setFailed(false);
    try {
      // After a success the busy state is not reset: the dialog stays busy until the parent takes
      // it away.
      onDeleted(await window.lorewick.characters.delete({ characterId: id }));
    } catch {
      setDeleting(false);
      setFailed(true);
    }
  }
  return (
    <ConfirmDialog
      danger
      title={text('deleteCharacter')}
      message={text('deleteMessage', { name, count })}
      confirmLabel={text('deleteCharacter')}
      busy={isDeleting}
      onConfirm={() => void remove()}
      onCancel={onCancel}
    >
      {hasFailed && (
        <StatusCallout variant="error" compact>
          {text('couldNotDelete')}
        </StatusCallout>
      )}
    </ConfirmDialog>
  );
}
