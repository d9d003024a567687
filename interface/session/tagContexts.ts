import { createContext } from 'react';

/** Whether the tags feature is enabled, for every control that shows tags. */
export const TagsEnabledContext = createContext(true);
