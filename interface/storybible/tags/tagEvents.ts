import { useContext } from 'react';
import { TagsEnabledContext } from '../../session/tagContexts';

/** The event on which the shell opens a tag's page. */
export const TAG_OPEN_EVENT = 'lorewick:open-canonical-tag';
/** The event on which views reload the tags that they show. */
export const TAG_CHANGED_EVENT = 'lorewick:canonical-tags-changed';

export const announceTagOpen = (workspacePath: string, id: string): boolean =>
  window.dispatchEvent(new CustomEvent(TAG_OPEN_EVENT, { detail: { workspacePath, id } }));

export const announceTagsChanged = (workspacePath: string): boolean =>
  window.dispatchEvent(new CustomEvent(TAG_CHANGED_EVENT, { detail: { workspacePath } }));

export const useTagsEnabled = (): boolean => useContext(TagsEnabledContext);
