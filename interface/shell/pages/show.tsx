import { type ComponentType, createElement, type Key } from 'react';
import type { SectionId } from '../session/store';
import { useSessionState } from '../session/useSession';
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
  return Page ? createElement(Page, { ...properties, key }) : <NotBuiltYet />;
}

function NotBuiltYet() {
  const section: SectionId = useSessionState((state) => state.activeSection);
  return <Placeholder section={section} />;
}
