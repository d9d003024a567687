import {
  type PortableExportCode,
  type PortableExportStage,
  type PortableImportCode,
  type PortableImportStage,
  type PortableValidationDetails,
  parseValidationDetails,
} from '../../shared/portableFailures';
import { hash } from './format';

/** Identifies a record or file in an error message by a hash, which doesn't reveal its title. */
export const referenceTo = (subject: unknown): string => hash(String(subject)).slice(0, 12);

export class PortableValidationError extends Error {
  readonly details: PortableValidationDetails;

  constructor({ entity, reference, field, rule, state }: PortableValidationDetails) {
    super(`PORTABLE_VALIDATION:${entity}:${reference}:${field}:${rule}:${state}`);
    const details = parseValidationDetails(this.message);
    if (!details) throw new Error('Invalid portable diagnostic metadata.');
    this.details = details;
  }
}

class PortableExportError extends Error {
  constructor(
    readonly stage: PortableExportStage,
    readonly code: PortableExportCode,
    cause?: unknown,
  ) {
    const detail = cause instanceof PortableValidationError ? ` ${cause.message}` : '';
    super(`PORTABLE_EXPORT_FAILURE:${stage}:${code}${detail}`, { cause });
  }
}

export class PortableImportError extends Error {
  constructor(
    readonly stage: PortableImportStage,
    readonly code: PortableImportCode,
    cause?: unknown,
    /** The file that caused the failure, as a hash of its path, which doesn't reveal its title. */
    readonly reference?: string,
  ) {
    const file = reference && /^[\da-f]{12}$/.test(reference) ? `:${reference}` : '';
    super(`PORTABLE_IMPORT_FAILURE:${stage}:${code}${file}`, { cause });
  }
}

const messageOf = (cause: unknown): string => (cause instanceof Error ? cause.message : '');

export const systemCodeOf = (cause: unknown): string | undefined =>
  cause instanceof Error ? (cause as NodeJS.ErrnoException).code : undefined;

const deniedOrFull = (cause: unknown): 'permissions' | 'disk-space' | null => {
  const code = systemCodeOf(cause) ?? '';
  if (['EACCES', 'EPERM', 'EROFS'].includes(code)) return 'permissions';
  return ['ENOSPC', 'EDQUOT'].includes(code) ? 'disk-space' : null;
};

export const portableExportError = (stage: PortableExportStage, cause: unknown): PortableExportError =>
  cause instanceof PortableExportError
    ? cause
    : new PortableExportError(stage, exportCodeOf(stage, cause), cause);

function exportCodeOf(stage: PortableExportStage, cause: unknown): PortableExportCode {
  const message = messageOf(cause);
  if (stage === 'attachments' && systemCodeOf(cause) === 'ENOENT') return 'missing-source';
  const known = deniedOrFull(cause);
  if (known) return known;
  if (stage === 'destination') return 'invalid-destination';
  if (/Unsupported active formatting|unsupported version|native backup/.test(message))
    return 'unsupported-content';
  if (stage === 'verification') return 'integrity';
  const isContent = ['hierarchy', 'snapshot', 'relationships', 'serialization'].includes(stage);
  return isContent ? 'invalid-content' : 'io';
}

export const portableImportError = (stage: PortableImportStage, cause: unknown): PortableImportError =>
  cause instanceof PortableImportError
    ? cause
    : new PortableImportError(stage, importCodeOf(stage, cause), cause);

function importCodeOf(stage: PortableImportStage, cause: unknown): PortableImportCode {
  if (/PORTABLE_IMPORT_MISSING_(?:MEDIA|SOURCE)/.test(messageOf(cause))) return 'missing-originals';
  const known = deniedOrFull(cause);
  if (known) return known;
  if (stage === 'verification') return 'integrity';
  return stage === 'validation' || stage === 'reconstruction' ? 'invalid-content' : 'io';
}

/** Details of a failed export, for developers. They are printed only if the program isn't packaged. */
interface PortableExportDiagnostic extends Partial<PortableValidationDetails> {
  stage: PortableExportStage;
  code: PortableExportCode;
  sourceException: 'Error' | 'TypeError' | 'SyntaxError' | 'RangeError';
  systemCode?: string;
  /** File, line and column, when the failure arose in this program's own code. */
  sourceLocation?: string;
}

const SYSTEM_CODES = ['ENOENT', 'EACCES', 'EPERM', 'ENOSPC', 'EDQUOT', 'EXDEV', 'ENOTDIR', 'EIO'];
const EXCEPTIONS = ['TypeError', 'SyntaxError', 'RangeError'] as const;
const OWN_SOURCE = /(?:portable[/\\][\w.-]+|\bmain(?:-[\w-]+)?\.js):\d+:\d+/;

export function portableExportDiagnostic({
  stage,
  code,
  cause,
}: PortableExportError): PortableExportDiagnostic {
  const error = cause instanceof Error ? cause : null;
  const systemCode = systemCodeOf(cause);
  const [sourceLocation] = OWN_SOURCE.exec(error?.stack ?? '') ?? [];
  return {
    stage,
    code,
    sourceException: EXCEPTIONS.find((name) => name === error?.name) ?? 'Error',
    ...(systemCode && SYSTEM_CODES.includes(systemCode) && { systemCode }),
    ...(sourceLocation && { sourceLocation }),
    ...(cause instanceof PortableValidationError && cause.details),
  };
}
