export type RichEntityType = 'character' | 'timeline_event' | 'organization';

type EntityRichStatus = 'plain-only' | 'malformed' | 'unsupported-version' | 'rich-stale' | 'rich-valid';

/** Hashes of a formatted field as its editor read it. If they no longer match, a save is refused. */
export interface EntityRichExpectation {
  plainHash: string;
  sidecarHash: string | null;
}

export interface EntityRichResolution {
  status: EntityRichStatus;
  inputFormat: 'html' | 'plain';
  value: string;
  plainValue: string | null;
  expected: EntityRichExpectation;
}

export interface RichFieldEdit {
  workspacePath: string;
  originalManuscriptId: string | null;
  /** The field's new text; absent if it is unchanged. */
  html?: string;
  expected?: EntityRichExpectation;
  /** The author agreed to overwrite a field whose formatted text no longer matches its plain text. */
  confirmRecovery?: boolean;
}

export interface EntityRichRequest {
  entityType: RichEntityType;
  entityId: string | null;
  projectId: string;
  manuscriptId: string | null;
  fieldKey: string;
}

export interface EntityRichResult {
  workspacePath: string;
  resolution: EntityRichResolution | null;
}
