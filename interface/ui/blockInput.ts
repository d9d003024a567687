import { giveFocus } from './giveFocus';

/** Blocks clicks and typing. Returns a function that ends it and restores the focus, unless another element has it. */
export function blockInput(): () => void {
  const focused = document.activeElement;
  document.body.inert = true;
  return () => {
    document.body.inert = false;
    if (document.activeElement === document.body) giveFocus(focused);
  };
}
