/**
 * Where pages with unsaved changes put their guard, and where whoever is about to leave asks it.
 * A guard answers true to let the caller go. A guard that is given `resume` may answer false, ask the author in a
 * dialog of its own, and call `resume` later; the others ask at once through the window's own question.
 */
type LeaveGuard = () => boolean;
type ResumableLeaveGuard = (resume: () => void) => boolean;

function createSlot<Guard extends (...given: never[]) => boolean>() {
  let installed: Guard | null = null;
  return {
    /** Takes the place of any other guard; the answer empties the slot while it still holds this one. */
    register(guard: Guard) {
      installed = guard;
      return () => {
        if (installed === guard) installed = null;
      };
    },
    ask: (...given: Parameters<Guard>) => installed === null || installed(...given),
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

const characters = createSlot<ResumableLeaveGuard>();
const locations = createSlot<ResumableLeaveGuard>();
const items = createSlot<LeaveGuard>();
const references = createSlot<LeaveGuard>();
const tagFields = createSet();
const tagRequests = createSet();

export const registerCharacterLeaveGuard = characters.register;
export const confirmCharacterDraftLeave = (resume: () => void) => characters.ask(resume);

export const registerLocationLeaveGuard = locations.register;
export const confirmLocationLeave = (resume: () => void) => locations.ask(resume);

export const registerItemLeaveGuard = items.register;
export const confirmItemLeave = () => items.ask();

export const registerReferenceLeaveGuard = references.register;
export const confirmReferenceLeave = () => references.ask();

export const registerTagAssignmentLeaveGuard = tagFields.register;
/** Asks in the order in which the fields came; the first refusal leaves the rest unasked. */
export const confirmTagAssignmentLeave = () => [...tagFields.checks].every(({ check }) => check());

/** While a tag field has a request under way, the record around it is neither saved nor left. */
export const registerTagAssignmentPending = tagRequests.register;
export const tagAssignmentsBusy = () => [...tagRequests.checks].some(({ check }) => check());
