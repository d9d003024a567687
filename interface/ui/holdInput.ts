import { giveFocus } from './giveFocus';

/** Takes no input from the author until the answer is called, which puts the focus back unless somebody has it by now. */
export function holdInput(): () => void {
  const focused = document.activeElement;
  document.body.inert = true;
  return () => {
    document.body.inert = false;
    if (document.activeElement === document.body) giveFocus(focused);
  };
}
