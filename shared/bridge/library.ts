import type {
  LegacyUpgradeReview,
  ReferenceBookRecord,
  ReferenceEntryRecord,
  ReferenceListInput,
  ReferenceListPage,
  ReferenceMentionCandidate,
  ReferenceMentionTarget,
  ReferenceSaveInput,
  ReferenceScope,
  ResolvedReferenceMention,
  TagApiResult,
  TagAssignmentEdit,
  TagAssignmentState,
  TagColorKey,
  TagDetail,
  TagListEntry,
  TagOwner,
  TagRecord,
} from '../records';
import { request } from './define';

type Workspace = { workspacePath: string };

export const tags = {
  assignment: {
    state: request<[owner: TagOwner], TagApiResult<TagAssignmentState>>(
      'lorewick:tags:assignment-state',
      'any',
    ),
    save: request<[edit: TagAssignmentEdit], TagApiResult<void>>('lorewick:tags:assignment-save', 'any'),
  },
  legacy: {
    review: request<[input: Workspace], TagApiResult<LegacyUpgradeReview>>(
      'lorewick:tags:legacy-review',
      'any',
    ),
  },
  detail: request<[input: Workspace & { id: string }], TagApiResult<TagDetail | null>>(
    'lorewick:tags:detail',
    'any',
  ),
  list: request<[input: Workspace], TagApiResult<TagListEntry[]>>('lorewick:tags:list', 'any'),
  create: request<[input: Workspace & { name: string; colorKey: TagColorKey }], TagApiResult<TagRecord>>(
    'lorewick:tags:create',
    'any',
  ),
  rename: request<[input: Workspace & { id: string; name: string }], TagApiResult<TagRecord>>(
    'lorewick:tags:rename',
    'any',
  ),
  recolor: request<[input: Workspace & { id: string; colorKey: TagColorKey }], TagApiResult<TagRecord>>(
    'lorewick:tags:recolor',
    'any',
  ),
  delete: request<[input: Workspace & { id: string }], TagApiResult<void>>('lorewick:tags:delete', 'any'),
};

export const references = {
  list: request<[input: ReferenceListInput], ReferenceListPage>('lorewick:references:list', 'record'),
  get: request<[input: ReferenceScope & { id: string }], ReferenceEntryRecord | null>(
    'lorewick:references:get',
    ['id'],
  ),
  books: request<[workspacePath: string], ReferenceBookRecord[]>('lorewick:references:books', 'any'),
  save: request<[input: ReferenceSaveInput], ReferenceEntryRecord>('lorewick:references:save', 'record'),
  delete: request<[input: Workspace & { id: string }], void>('lorewick:references:delete', ['id']),
  mentions: request<[input: Workspace & { bookIds: string[]; query: string }], ReferenceMentionCandidate[]>(
    'lorewick:references:mentions',
    'record',
  ),
  resolveMention: request<
    [input: Workspace & { target: ReferenceMentionTarget }],
    ResolvedReferenceMention | null
  >('lorewick:references:resolve-mention', 'record'),
};
