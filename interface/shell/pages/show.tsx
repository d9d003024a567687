import { type ComponentType, createElement, type Key } from 'react';

/** A page with its properties. Another `key` makes it anew, so that nothing stays from another workspace. */
export const show = <Properties extends object>(
  page: ComponentType<Properties>,
  properties: Properties,
  key?: Key,
) => createElement(page, { ...properties, key });
