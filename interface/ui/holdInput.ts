import { giveFocus } from './giveFocus';

/** Takes no input from the author until the answer is called, which puts the focus back. */
export function holdInput(): () => void {
  const focused = document.activeElement;
  document.body.inert = true;
  return () => {
    document.body.inert = false;
    giveFocus(focused);
  };
}
