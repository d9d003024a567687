import { type ComponentType, createElement, type Key } from 'react';
import type { PageProperties } from '../../session/pageProperties';
import { pages } from '../views';

/** The page with its properties. Another `key` makes it anew, so that nothing stays from another workspace. */
export function show<Name extends keyof PageProperties>(
  name: Name,
  properties: PageProperties[Name],
  key?: Key,
) {
  return createElement(pages[name] as ComponentType<PageProperties[Name]>, { ...properties, key });
}
