import { type ComponentType, createElement, type Key } from 'react';
import { pages } from '../views';
import { Placeholder } from './Placeholder';
import type { PageProperties } from './pageProperties';

/** The page with its properties. Another `key` makes it anew, so that nothing stays from another workspace. */
export function show<Name extends keyof PageProperties>(
  name: Name,
  properties: PageProperties[Name],
  key?: Key,
) {
  const Page = pages[name] as ComponentType<PageProperties[Name]> | null;
  // Tabs stand below a head that names the section already.
  return Page ? (
    createElement(Page, { ...properties, key })
  ) : (
    <Placeholder withHead={!name.endsWith('Tab')} />
  );
}
