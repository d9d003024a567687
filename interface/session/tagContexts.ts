import { createContext } from 'react';

/** Read by every control that shows tags, wherever it stands; on where no workspace says otherwise. */
export const TagsEnabledContext = createContext(true);
