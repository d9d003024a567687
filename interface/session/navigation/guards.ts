import {
  confirmCharacterDraftLeave,
  confirmItemLeave,
  confirmLocationLeave,
  confirmReferenceLeave,
  confirmTagAssignmentLeave,
} from './leaveSlots';

type LeaveStep = 'tags' | 'story' | 'part' | 'item' | 'reference';

/** Whom each kind of move asks, and in which order. */
export const LEAVE_ORDER = {
  everything: ['tags', 'story', 'part', 'item', 'reference'],
  storyOnly: ['tags', 'story'],
  /** The graph and reference mentions ask the reference editor first. */
  graph: ['tags', 'story', 'reference', 'item', 'part'],
} as const satisfies Record<string, readonly LeaveStep[]>;

const confirmCharacterLeave = (resume: () => void): boolean =>
  confirmLocationLeave(resume) && confirmCharacterDraftLeave(resume);

const askStep: Record<LeaveStep, (resume: () => void) => boolean> = {
  tags: confirmTagAssignmentLeave,
  story: confirmCharacterLeave,
  part: () => globalThis.window?.__lorewickConfirmPartLeave?.() !== false,
  item: confirmItemLeave,
  reference: confirmReferenceLeave,
};

/**
 * Whether the author may leave now. After a refusal `resume` may still run, once the author has saved or discarded:
 * it repeats the whole move from its first step, so that it sees the state of that moment.
 */
export const mayLeave = (steps: readonly LeaveStep[], resume: () => void): boolean =>
  steps.every((step) => askStep[step](resume));
