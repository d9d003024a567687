import { useLayoutEffect, useMemo, useRef, useState } from 'react';
import type { EntityRichRequest } from '../../../shared/records';
import { richTextInputToHtml } from '../../../shared/text/plainText';
import { canonicalEntityRichHtml, entityRichPlainText } from '../../../shared/text/richText';
import { useTranslation } from '../../i18n';
import { useStore } from '../../session/observable';
import { isInConflict, RichFieldSession, richFieldKey } from './richFieldSession';

/**
 * The formatted text of one field of a story-bible record. The record has to be saved through `save`, which adds this
 * field to the request. `plain` is the record's plain text, shown until the formatted one has loaded.
 */
export function useEntityRichField(
  { entityType, fieldKey, entityId, projectId, manuscriptId }: EntityRichRequest,
  plain: string,
  enabled = true,
  /** Passed by a form whose unsaved text must outlive its component. */
  kept?: RichFieldSession,
) {
  const t = useTranslation();
  const latestT = useRef(t);
  latestT.current = t;
  const [own] = useState(
    () => new RichFieldSession((reason) => new Error(latestT.current(`storyBible.richText.${reason}`))),
  );
  const session = kept ?? own;
  const binding = useMemo(
    () => ({ entityType, fieldKey, entityId, projectId, manuscriptId }),
    [entityType, fieldKey, entityId, projectId, manuscriptId],
  );
  useLayoutEffect(() => session.open(enabled ? binding : null), [session, binding, enabled]);

  const state = useStore(session.store, (now) => now);
  const isCurrent = enabled && state.keys.includes(richFieldKey(binding));
  const loaded = isCurrent ? state.loaded : null;
  const draft = isCurrent ? (state.draft?.html ?? null) : null;
  const { value: stored = plain, inputFormat: storedFormat = 'plain' } = loaded?.resolution ?? {};
  const edited = useMemo(
    () => draft !== null && comparable(draft, 'html') !== comparable(stored, storedFormat),
    [draft, stored, storedFormat],
  );
  return {
    value: draft ?? stored,
    inputFormat: draft === null ? storedFormat : 'html',
    /** The text has loaded. Forms with autosave enable the field by this, so that typing goes on during a save. */
    ready: loaded !== null,
    disabled: loaded === null || state.saving,
    saving: state.saving,
    /** Text or formatting differ from what is stored: ask before the author leaves the record. */
    edited,
    /** The stored formatting doesn't match the plain text, or has an unknown format: the plain text is shown. */
    conflict: isInConflict(loaded),
    confirmed: isCurrent && state.confirmed,
    setConfirmed: session.setConfirmed,
    error: isCurrent && state.hasFailed ? t('storyBible.richText.unavailable') : '',
    isSaving: session.isSaving,
    waitForSave: session.waitForSave,
    update: session.update,
    setPlain: (text: string) => session.update(richTextInputToHtml(text, 'plain')),
    /** Converts HTML to the plain text that the record itself stores. */
    project: entityRichPlainText,
    save: session.save,
  } as const;
}

export type EntityRichField = ReturnType<typeof useEntityRichField>;

/** Normalized HTML for a comparison; empty if there is only white space. */
function comparable(value: string, format: 'html' | 'plain'): string {
  const html = canonicalEntityRichHtml(richTextInputToHtml(value, format));
  return entityRichPlainText(html) === '' ? '' : html;
}
