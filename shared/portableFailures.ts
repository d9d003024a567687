/**
 * The codes in error messages of portable exports and imports. They explain an error without any path, title or text of
 * the author's.
 */

export const portableExportStages = [
  'selection',
  'destination',
  'staging',
  'snapshot',
  'hierarchy',
  'serialization',
  'relationships',
  'media',
  'attachments',
  'verification',
  'finalization',
] as const;
export type PortableExportStage = (typeof portableExportStages)[number];

export const portableExportCodes = [
  'permissions',
  'disk-space',
  'invalid-destination',
  'unsafe-path',
  'unsupported-content',
  'invalid-content',
  'integrity',
  'missing-source',
  'io',
] as const;
export type PortableExportCode = (typeof portableExportCodes)[number];

export const portableImportStages = [
  'selection',
  'validation',
  'staging',
  'reconstruction',
  'verification',
  'registration',
] as const;
export type PortableImportStage = (typeof portableImportStages)[number];

export const portableImportCodes = [
  'unexpected-file',
  'checksum',
  'unsafe-path',
  'invalid-content',
  'missing-originals',
  'integrity',
  'permissions',
  'disk-space',
  'io',
] as const;
export type PortableImportCode = (typeof portableImportCodes)[number];

export const portableValidationEntities = [
  'snapshot',
  'preferences',
  'project',
  'document',
  'chapter',
  'part',
  'scene',
  'section',
  'article',
  'note',
  'research',
  'character',
  'location',
  'event',
  'item',
  'contributor',
  'secret',
  'organization',
  'memory',
  'reference',
  'comment',
  'revision',
  'media',
  'connection',
  'assignment',
  'membership',
] as const;

const portableValidationRules = [
  'record-shape',
  'duplicate-id',
  'required-id',
  'scalar-field',
  'required-reference',
  'document-type',
  'parent-type',
  'required-parent',
  'hierarchy-cycle',
  'sort-order',
  'json-object',
  'json-array',
  'location-scope',
  'connection-type',
  'connection-scope',
  'connection-relation',
  'reference-type',
  'reference-format',
] as const;

const portableValidationStates = [
  'missing',
  'malformed',
  'unsupported',
  'dangling',
  'wrong-scope',
  'duplicate',
] as const;

/** An invalid value that blocks an export. */
export interface PortableValidationDetails {
  entity: (typeof portableValidationEntities)[number];
  /** An anonymous id of the record: 12 hexadecimal digits. */
  reference: string;
  field: string;
  rule: (typeof portableValidationRules)[number];
  state: (typeof portableValidationStates)[number];
}

export const isOneOf = <Word extends string>(
  words: readonly Word[],
  word: string | undefined,
): word is Word => (words as readonly unknown[]).includes(word);

const MARKER =
  /PORTABLE_VALIDATION:([a-z]+):([\da-f]{12}):([a-z][a-z\d_.-]{0,48}):([a-z-]+):([a-z-]+)(?=$|[\s"'])/;

/** Reads the details of an invalid record from an error message. Returns null if the message has none. */
export function parseValidationDetails(message: string): PortableValidationDetails | null {
  const [, entity, reference = '', field = '', rule, state] = MARKER.exec(message) ?? [];
  return isOneOf(portableValidationEntities, entity) &&
    isOneOf(portableValidationRules, rule) &&
    isOneOf(portableValidationStates, state)
    ? { entity, reference, field, rule, state }
    : null;
}
