/*
 * Describes the story bible's records, the contributors and the links between entities, together
 * with the inputs that save, move and delete them. The records are what is read; most save inputs
 * are derived from them by `SaveInput`, so a field added to a record becomes an optional input as
 * well. Records refer to each other by id, and a link names both its ends by entity type and id.
 * Changes to tags and formatted text travel beside the plain fields, as edits that carry what
 * their editor had read.
 */
import type {
  CharacterRole,
  CharacterStoryStatus,
  ContributorEntityKind,
  ContributorRole,
  LinkEntityType,
  LinkRelation,
  LocationType,
  PlaceStatus,
} from './enumerations';
import type { RichFieldEdit } from './richText';
import type { TagAssignmentEdit, TagRecord } from './tags';

/** Except for items, a null `manuscriptId` makes a story-bible record shared by all books of its project. */
export interface CharacterRecord {
  id: string;
  projectId: string;
  manuscriptId: string | null;
  name: string;
  role: CharacterRole;
  description: string;
  biography: string;
  personality: string;
  appearance: string;
  goals: string;
  fears: string;
  flaws: string;
  arc: string;
  povNotes: string;
  aliases: string;
  /**
   * Free text, unlike `canonicalTags`, which holds whole tag records and may be absent. A save can
   * set this field directly, but changes the others through `tagEdit`.
   */
  tags: string;
  color: string;
  portraitMediaId: string | null;
  age: string;
  gender: string;
  pronouns: string;
  occupation: string;
  affiliation: string;
  storyStatus: CharacterStoryStatus;
  need: string;
  wound: string;
  lie: string;
  strengths: string;
  secrets: string;
  dialogueSample: string;
  mannerisms: string;
  wardrobe: string;
  firstAppearanceDocId: string | null;
  lastAppearanceDocId: string | null;
  homeLocationId: string | null;
  languagesCulture: string;
  continuityNotes: string;
  /**
   * The values are `unknown`, so code must check a value's type before using it.
   */
  customFields: Record<string, unknown>;
  createdAt: string;
  updatedAt: string;
  canonicalTags?: TagRecord[];
}

export interface LocationRecord {
  id: string;
  projectId: string;
  manuscriptId: string | null;
  name: string;
  locationType: LocationType;
  description: string;
  /**
   * The parent should fit the location's own `manuscriptId`: a parent that belongs to another book
   * blocks the export of the workspace.
   */
  parentLocationId: string | null;
  atmosphere: string;
  rules: string;
  tags: string;
  color: string;
  imageMediaId: string | null;
  scale: string;
  population: string;
  climateTerrain: string;
  timeOfDayMood: string;
  storyFunction: string;
  threats: string;
  accessRequirements: string;
  placeStatus: PlaceStatus;
  rulerFaction: string;
  economy: string;
  pointsOfInterest: string;
  interiorLayout: string;
  realWorldInspiration: string;
  timelineEventIds: string[];
  mapCoordinates: string;
  continuityNotes: string;
  customFields: Record<string, unknown>;
  createdAt: string;
  updatedAt: string;
}

export interface TimelineEventRecord {
  imageMediaId: string | null;
  id: string;
  projectId: string;
  manuscriptId: string | null;
  title: string;
  description: string;
  eventDate: string;
  era: string;
  importance: string;
  cause: string;
  outcome: string;
  publicVersion: string;
  trueVersion: string;
  tags: string;
  color: string;
  primaryLocationId: string | null;
  eventType: string;
  /**
   * A number of its own, because `eventDate` is free text and need not sort by time.
   */
  sortOrder: number;
  createdAt: string;
  updatedAt: string;
}

export interface SecretRecord {
  id: string;
  projectId: string;
  manuscriptId: string | null;
  title: string;
  description: string;
  revealPoint: string;
  knownBy: string;
  hiddenFrom: string;
  customFields: Record<string, unknown>;
  createdAt: string;
  updatedAt: string;
}

export interface OrganizationRecord {
  id: string;
  projectId: string;
  manuscriptId: string | null;
  name: string;
  organizationType: string;
  purpose: string;
  leader: string;
  members: string;
  resources: string;
  customFields: Record<string, unknown>;
  createdAt: string;
  updatedAt: string;
}

export interface ItemRecord {
  imageMediaId: string | null;
  id: string;
  projectId: string;
  manuscriptId: string | null;
  name: string;
  aliases: string;
  category: string;
  description: string;
  tags: string;
  appearance: string;
  history: string;
  significance: string;
  status: string;
  notes: string;
  createdAt: string;
  updatedAt: string;
  canonicalTags?: TagRecord[];
}

/**
 * A network without a link has no key, so reading one can give undefined.
 */
export type SocialLinks = Partial<
  Record<'twitter' | 'instagram' | 'facebook' | 'goodreads' | 'amazon', string>
>;

export interface ContributorRecord {
  id: string;
  projectId: string;
  name: string;
  role: ContributorRole;
  customRole: string;
  entityKind: ContributorEntityKind;
  bio: string;
  website: string | null;
  socialLinks: SocialLinks;
  portraitMediaId: string | null;
  createdAt: string;
  updatedAt: string;
}

export interface LinkRecord {
  id: string;
  projectId: string;
  sourceType: LinkEntityType;
  sourceId: string;
  targetType: LinkEntityType;
  targetId: string;
  relation: LinkRelation;
  label: string | null;
  createdAt: string;
  updatedAt: string;
}

/**
 * Fields that a caller can't set through the plain part of a save. `canonicalTags` is among them
 * because tags change through `tagEdit`. Not every record has it, which `Omit` allows.
 */
type Stamps = 'id' | 'createdAt' | 'updatedAt' | 'canonicalTags';
/**
 * Joins an optional `id`, the required fields, and all others as optional. For `SecretSaveInput`,
 * `projectId`, `title` and `description` must be given, `revealPoint` may be left out, and
 * `createdAt` isn't part of the type. A field named in `Required` keeps its own type, so it may
 * still be null if the record allows that.
 */
type SaveInput<Stored, Required extends keyof Stored> = { id?: string } & Pick<Stored, Required> &
  Partial<Omit<Stored, Stamps | Required>> & { tagEdit?: TagAssignmentEdit };

export type CharacterSaveInput = SaveInput<
  CharacterRecord,
  | 'projectId'
  | 'name'
  | 'role'
  | 'description'
  | 'biography'
  | 'personality'
  | 'appearance'
  | 'goals'
  | 'fears'
  | 'flaws'
  | 'arc'
  | 'povNotes'
  | 'aliases'
  | 'tags'
  | 'color'
> & { richField?: RichFieldEdit };

/**
 * Only `projectId` is required, not even `name`, so code that handles this input must expect any
 * other field to be absent.
 */
export type LocationSaveInput = SaveInput<LocationRecord, 'projectId'> & {
  /** The record as the form read it. If it has changed since, the save is refused (optimistic locking). */
  editGuard?: { workspacePath: string; original: LocationRecord };
  moveSubtree?: boolean;
  linkDocumentId?: string;
};

/**
 * Both destinations must be stated, as null has a meaning: a null `manuscriptId` shares the
 * location among the project's books, and a null `parentLocationId` leaves it without a parent.
 */
export interface LocationMoveInput {
  projectId: string;
  locationId: string;
  manuscriptId: string | null;
  parentLocationId: string | null;
}

export interface LocationDeleteInput {
  locationId: string;
  childStrategy?: 'move_to_parent' | 'make_top_level';
}

export type TimelineEventSaveInput = SaveInput<
  TimelineEventRecord,
  'projectId' | 'title' | 'description' | 'eventDate'
> & { richField?: RichFieldEdit };

export type SecretSaveInput = SaveInput<SecretRecord, 'projectId' | 'title' | 'description'>;

export type OrganizationSaveInput = SaveInput<OrganizationRecord, 'projectId' | 'name'> & {
  richField?: RichFieldEdit;
};

export interface ItemScope {
  projectId: string;
  manuscriptId: string | null;
}

/**
 * `manuscriptId` is required here, though it may be null, so a caller can't forget to say which
 * book the item belongs to.
 */
export type ItemSaveInput = SaveInput<ItemRecord, 'projectId' | 'manuscriptId' | 'name'>;

/**
 * Contributors are saved without `tagEdit`, so their tags can't be changed along with the record.
 */
export type ContributorSaveInput = Omit<SaveInput<ContributorRecord, 'projectId' | 'name'>, 'tagEdit'>;

export interface ContributorDocumentLink {
  authorId: string;
  documentId: string;
}

export interface LinkCreateInput {
  projectId: string;
  sourceType: LinkEntityType;
  sourceId: string;
  targetType: LinkEntityType;
  targetId: string;
  relation?: LinkRelation;
  label?: string | null;
}

/**
 * Has no fields for the two ends, so an update can change only the relation and the label. Joining
 * other records takes a new link. Unlike on creation, `relation` may also be null here.
 */
export interface LinkUpdateInput {
  linkId: string;
  relation?: LinkRelation | null;
  label?: string | null;
}

export interface CharacterConnectionTarget {
  id: string;
  type: LinkEntityType;
  projectId: string;
  manuscriptId: string | null;
  name: string;
}
