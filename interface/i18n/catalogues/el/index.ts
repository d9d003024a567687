import type { en } from '../en';

/**
 * A Greek section is one file here, `export const elNav: typeof enNav = {...}`: a missing or an extra key does
 * not compile. English stands in for the sections that are not translated yet.
 */
export const el: Partial<typeof en> = {};
