import { type PointerEvent as ReactPointerEvent, useEffect, useRef, useState } from 'react';
import { findNavDropTargetAt, type NavDropTarget, type NavRow } from './dropTarget';

/** Below this distance a press and a release are a click. */
const NAV_DRAG_THRESHOLD_PX = 6;

interface NavDrag {
  draggingKey: string | null;
  dropTarget: NavDropTarget | null;
}

const IDLE: NavDrag = { draggingKey: null, dropTarget: null };

/** Drags a row with the pointer. Handlers on the window read what they need at once: a release may come before the next drawing. */
export function useNavDrag(
  rows: ReadonlyMap<string, NavRow>,
  onDrop: (draggingKey: string, target: NavDropTarget) => void,
) {
  const [shown, setShown] = useState(IDLE);
  const drop = useRef(onDrop);
  const end = useRef<(() => void) | null>(null);
  useEffect(() => {
    drop.current = onDrop;
  });
  useEffect(() => () => end.current?.(), []);

  function startPointerDrag({ button, isPrimary, clientX, clientY }: ReactPointerEvent, draggingKey: string) {
    if (button !== 0 || !isPrimary) return;
    end.current?.();
    let dropTarget: NavDropTarget | null = null;
    let releasePage: (() => void) | null = null;
    const targetAt = (event: PointerEvent) =>
      findNavDropTargetAt(event.clientY, event.clientX, rows.values(), draggingKey);

    const listening = new AbortController();
    const finish = () => {
      end.current = null;
      listening.abort();
      releasePage?.();
      setShown(IDLE);
    };
    end.current = finish;

    const onMove = (event: PointerEvent) => {
      const distance = Math.hypot(event.clientX - clientX, event.clientY - clientY);
      if (!releasePage && distance < NAV_DRAG_THRESHOLD_PX) return;
      releasePage ??= holdPage();
      dropTarget = targetAt(event);
      setShown({ draggingKey, dropTarget });
    };
    const finishPointerDrag = (event: PointerEvent) => {
      const target = releasePage && (targetAt(event) ?? dropTarget);
      finish();
      if (!target) return;
      swallowClickOfRelease();
      drop.current(draggingKey, target);
    };
    window.addEventListener('pointermove', onMove, listening);
    window.addEventListener('pointerup', finishPointerDrag, listening);
    // The system took the pointer away: nothing was dropped anywhere.
    window.addEventListener('pointercancel', finish, listening);
  }

  return { ...shown, startPointerDrag };
}

/** The style sheet then shows the cursor of a drag everywhere, and lets no text be selected. */
function holdPage(): () => void {
  const page = document.documentElement;
  page.dataset.grabbing = '';
  return () => {
    delete page.dataset.grabbing;
  };
}

/** The click, if there is one, belongs to the same task as the release; any later one is the author's. */
function swallowClickOfRelease(): void {
  const swallow = (event: Event) => event.stopPropagation();
  window.addEventListener('click', swallow, true);
  setTimeout(() => window.removeEventListener('click', swallow, true));
}
