import {
  isOneOf,
  parseValidationDetails,
  portableExportCodes,
  portableExportStages,
  portableImportCodes,
  portableImportStages,
} from '../../../shared/portableFailures';

export type PortableOperation = 'export' | 'import' | 'open';

/** The message for a failed export or import. */
interface PortableFailureNotice {
  /** The translation key, without its prefix "settings.portable.". */
  key: string;
  /** For support: where the export or import failed and why, without a name from the author's work. */
  diagnostic?: string;
  /** Identifies the story's location whose parent belongs to another book, which prevents the export. */
  locationReference?: string;
}

const EXPORT = /PORTABLE_EXPORT_FAILURE:([a-z]+):([a-z-]+)/;
const IMPORT = /PORTABLE_IMPORT_FAILURE:([a-z]+):([a-z-]+)(?::([\da-f]{12}))?/;

export function portableFailureMessage(
  failure: unknown,
  operation: PortableOperation,
): PortableFailureNotice {
  const message = failure instanceof Error ? failure.message : '';
  if (operation === 'export') return exportNotice(message);
  if (operation === 'open') return { key: 'openFailure' };
  const [, stage, code, file] = IMPORT.exec(message) ?? [];
  if (isOneOf(portableImportStages, stage) && isOneOf(portableImportCodes, code)) {
    return {
      key: code === 'missing-originals' ? 'missingImport' : 'failure',
      diagnostic: `${stage} / ${code}${file ? `; file ${file}` : ''}`,
    };
  }
  const isIncomplete = /PORTABLE_IMPORT_MISSING_(?:MEDIA|SOURCE)/.test(message);
  return { key: isIncomplete ? 'missingImport' : 'failure' };
}

function exportNotice(message: string): PortableFailureNotice {
  const [, stage, code] = EXPORT.exec(message) ?? [];
  if (!isOneOf(portableExportStages, stage) || !isOneOf(portableExportCodes, code))
    return { key: 'exportFailure' };
  const notice = { key: `exportErrors.${code}`, diagnostic: `${stage} / ${code}` };
  const details = parseValidationDetails(message);
  if (!details) return notice;
  const { entity, reference, field, rule, state } = details;
  const isLocation = entity === 'location' && rule === 'location-scope' && state === 'wrong-scope';
  return {
    ...notice,
    diagnostic: `${notice.diagnostic}; ${entity} ${reference} -> ${field} / ${rule} / ${state}`,
    ...(isLocation && { locationReference: reference }),
  };
}
