import { createContext } from 'react';

/** Read by every control that shows tags, wherever it stands. */
export const TagsEnabledContext = createContext(false);
/** The open workspace's folder: a tag belongs to one workspace. */
export const TagWorkspaceContext = createContext<string | null>(null);
