import { type ComponentType, createElement, type Key } from 'react';

/** Renders a page. Another `key` remounts it, so that it keeps no state of another workspace. */
export const show = <Properties extends object>(
  page: ComponentType<Properties>,
  properties: Properties,
  key?: Key,
) => createElement(page, { ...properties, key });
