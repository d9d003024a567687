/**
 * Where pages with unsaved changes put their guard, and where whoever is about to leave asks it. A guard answers true
 * to let the caller go. It may answer false, ask the author in a dialog of its own, and call `resume` later.
 */
export type LeaveGuard = (resume: () => void) => boolean;

function createSlot() {
  let installed: LeaveGuard | null = null;
  return {
    /** Takes the place of any other guard; the answer empties the slot while it still holds this one. */
    register(guard: LeaveGuard) {
      installed = guard;
      return () => {
        if (installed === guard) installed = null;
      };
    },
    ask: (resume: () => void) => installed === null || installed(resume),
  };
}

function createSet() {
  const checks = new Set<{ check: () => boolean }>();
  return {
    checks,
    register(check: () => boolean) {
      const entry = { check };
      checks.add(entry);
      return () => {
        checks.delete(entry);
      };
    },
  };
}

const characters = createSlot();
const locations = createSlot();
const items = createSlot();
const references = createSlot();
const tagFields = createSet();
const tagRequests = createSet();

export const registerCharacterLeaveGuard = characters.register;
export const confirmCharacterDraftLeave = (resume: () => void) => characters.ask(resume);

export const registerLocationLeaveGuard = locations.register;
export const confirmLocationLeave = (resume: () => void) => locations.ask(resume);

export const registerItemLeaveGuard = items.register;
export const confirmItemLeave = (resume: () => void) => items.ask(resume);

export const registerReferenceLeaveGuard = references.register;
export const confirmReferenceLeave = (resume: () => void) => references.ask(resume);

export const registerFieldLeaveGuard = tagFields.register;
/** Asks in the order in which the fields came; the first refusal leaves the rest unasked. */
export const confirmTagAssignmentLeave = () => [...tagFields.checks].every(({ check }) => check());

/** While a tag field has a request under way, the record around it is neither saved nor left. */
export const registerTagAssignmentPending = tagRequests.register;
export const tagAssignmentsBusy = () => [...tagRequests.checks].some(({ check }) => check());
