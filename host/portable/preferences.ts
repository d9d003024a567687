/*
 * Checks an author's preferences against the records of the same portable folder, and explains a
 * refusal. Validation is all or nothing: one wrong key, type or id fails the whole value. Only
 * after such a failure is the value searched again for references to missing records, and this
 * second pass accepts any shape, since the value may be malformed anywhere. Both passes look ids
 * up in maps from record id to project id, built from the same rows.
 */
import { isBuiltInBookManuscriptKind } from '../../shared/books/manuscriptKinds';
import type { PortableValidationDetails } from '../../shared/portableFailures';
import type { PortableAuthorPreferences } from '../../shared/records';
import { type PortableData, rowsOf } from './data';
import { referenceTo } from './errors';
import { fail, isFilled, isRecord } from './format';

export const emptyPortablePreferences = (): PortableAuthorPreferences => ({
  fields: {},
  pins: {},
  kinds: [],
  hiddenKinds: [],
});

/**
 * These names serve both as keys of a pin and as names of the tables that hold the pinned records.
 */
const PINNED = ['characters', 'locations'] as const;
const MOST_FIELDS = 100;

/**
 * The equal number of keys rules out extra ones, so an unknown setting is refused rather than
 * silently dropped.
 */
const hasExactly = (value: unknown, keys: readonly string[]): value is Record<string, unknown> =>
  isRecord(value) &&
  Object.keys(value).length === keys.length &&
  keys.every((key) => Object.hasOwn(value, key));

const areDistinct = (values: readonly unknown[]): boolean => new Set(values).size === values.length;

const idsOf = (data: PortableData, table: string): Map<unknown, unknown> =>
  new Map(rowsOf(data, table).map((row) => [row.id, row.project_id]));

export function validatePreferences(
  value: unknown,
  data: PortableData,
): asserts value is PortableAuthorPreferences {
  if (!hasExactly(value, ['fields', 'pins', 'kinds', 'hiddenKinds'])) fail();
  const { fields, pins, kinds, hiddenKinds } = value;
  const projects = idsOf(data, 'projects');
  const records = PINNED.map((name) => ({ name, known: idsOf(data, name) }));
  // An id missing from the table yields undefined, which equals no project, so one comparison
  // refuses unknown records as well as those of other projects.
  const arePinned = (pin: unknown, project: string) =>
    hasExactly(pin, PINNED) &&
    records.every(({ name, known }) => {
      const ids = pin[name];
      return Array.isArray(ids) && ids.every((id) => known.get(id) === project);
    });
  const isValid =
    isRecord(fields) &&
    isRecord(pins) &&
    Object.entries(fields).every(([project, list]) => projects.has(project) && areFields(list)) &&
    Object.entries(pins).every(([project, pin]) => projects.has(project) && arePinned(pin, project)) &&
    areKinds(kinds) &&
    Array.isArray(hiddenKinds) &&
    hiddenKinds.every(isBuiltInBookManuscriptKind);
  if (!isValid) fail();
}

/**
 * The optional placeholder is expected only where it is present, because hasExactly allows no
 * other key. Object() lets the "in" test run on null or a plain string, which would otherwise
 * throw a TypeError. Ids must differ within one project's list, but may recur in another's.
 */
const areFields = (list: unknown): boolean =>
  Array.isArray(list) &&
  list.length <= MOST_FIELDS &&
  list.every(
    (field) =>
      hasExactly(field, [
        'id',
        'label',
        'appliesTo',
        ...('placeholder' in Object(field) ? ['placeholder'] : []),
      ]) &&
      isFilled(field.id) &&
      typeof field.label === 'string' &&
      ['undefined', 'string'].includes(typeof field.placeholder) &&
      ['character', 'location', 'both'].includes(String(field.appliesTo)),
  ) &&
  areDistinct(list.map(({ id }) => id));

const areKinds = (kinds: unknown): boolean =>
  Array.isArray(kinds) &&
  kinds.every(
    (kind) =>
      hasExactly(kind, ['id', 'label', 'description']) &&
      Object.values(kind).every((text) => typeof text === 'string') &&
      String(kind.id).startsWith('custom:'),
  ) &&
  areDistinct(kinds.map(({ id }) => id));

/** The references to missing records in the author's preferences, or a general issue if something else is wrong. */
export function preferenceIssues(value: unknown, data: PortableData): PortableValidationDetails[] {
  try {
    validatePreferences(value, data);
    return [];
  } catch {
    // If the second pass finds no lost reference, the fault lies in the shape, and one general
    // issue stands for it.
    const found = danglingPreferences(value, data);
    return found.length ? found : [issue('preferences', 'records', 'record-shape', 'malformed')];
  }
}

const issue = (
  subject: string,
  field: string,
  rule: PortableValidationDetails['rule'],
  state: PortableValidationDetails['state'],
): PortableValidationDetails => ({
  entity: 'preferences',
  reference: referenceTo(subject),
  field,
  rule,
  state,
});

/**
 * Anything that isn't a record or a list counts as empty here, so this never throws on the
 * malformed input that brought it here.
 */
function danglingPreferences(value: unknown, data: PortableData): PortableValidationDetails[] {
  const { fields, pins } = isRecord(value) ? value : {};
  const projects = idsOf(data, 'projects');
  const lost = (map: unknown, field: string) =>
    Object.keys(isRecord(map) ? map : {})
      .filter((id) => !projects.has(id))
      .map((id) => issue(id, field, 'required-reference', 'dangling'));
  const lostPins = Object.entries(isRecord(pins) ? pins : {}).flatMap(([project, pin]) =>
    PINNED.flatMap((name) => {
      const ids = isRecord(pin) && Array.isArray(pin[name]) ? pin[name] : [];
      const known = idsOf(data, name);
      // If project p1 pins character c1, but c1 belongs to p2, the state is "wrong-scope"; if no
      // character has that id, it is "dangling".
      return ids
        .filter((id) => known.get(id) !== project)
        .map((id) =>
          issue(String(id), `pins.${name}`, 'required-reference', known.has(id) ? 'wrong-scope' : 'dangling'),
        );
    }),
  );
  return [...lost(fields, 'fields.project_id'), ...lost(pins, 'pins.project_id'), ...lostPins];
}
