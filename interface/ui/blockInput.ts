import { giveFocus } from './giveFocus';

/** Blocks all input. Returns a function that unblocks it, and restores the focus unless another element has it. */
export function blockInput(): () => void {
  const focused = document.activeElement;
  document.body.inert = true;
  return () => {
    document.body.inert = false;
    if (document.activeElement === document.body) giveFocus(focused);
  };
}
