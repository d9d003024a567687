export type RichEntityType = 'character' | 'timeline_event' | 'organization';

type EntityRichStatus = 'plain-only' | 'malformed' | 'unsupported-version' | 'rich-stale' | 'rich-valid';

/** What a formatted field was when its editor opened it; a save over anything else is refused. */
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
  /** Absent when the field was not changed. */
  html?: string;
  expected?: EntityRichExpectation;
  /** The author agreed to replace a field whose formatted text no longer fits its plain text. */
  confirmRecovery?: boolean;
}

export interface EntityRichRequest {
  entityType: RichEntityType;
  entityId: string | null;
  projectId: string;
  manuscriptId: string | null;
  fieldKey: string;
}

export interface EntityRichAnswer {
  workspacePath: string;
  resolution: EntityRichResolution | null;
}
