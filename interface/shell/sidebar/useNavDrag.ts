import { type PointerEvent as ReactPointerEvent, useEffect, useRef, useState } from 'react';
import { findNavDropTargetAt, type NavDropTarget, type NavRow } from './dropTarget';

/** If the pointer moves less than this, it is a click. */
const NAV_DRAG_THRESHOLD_PX = 6;

interface NavDrag {
  draggingKey: string | null;
  dropTarget: NavDropTarget | null;
}

const IDLE: NavDrag = { draggingKey: null, dropTarget: null };

/** Drag and drop in the navigation menu. A drop doesn't rely on React state, which may lag behind the pointer. */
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
    let removeDragStyle: (() => void) | null = null;
    const targetAt = (event: PointerEvent) =>
      findNavDropTargetAt(event.clientY, event.clientX, rows.values(), draggingKey);

    const listening = new AbortController();
    const finish = () => {
      end.current = null;
      listening.abort();
      removeDragStyle?.();
      setShown(IDLE);
    };
    end.current = finish;

    const onMove = (event: PointerEvent) => {
      const distance = Math.hypot(event.clientX - clientX, event.clientY - clientY);
      if (!removeDragStyle && distance < NAV_DRAG_THRESHOLD_PX) return;
      removeDragStyle ??= addDragStyle();
      dropTarget = targetAt(event);
      setShown({ draggingKey, dropTarget });
    };
    const finishPointerDrag = (event: PointerEvent) => {
      const target = removeDragStyle && (targetAt(event) ?? dropTarget);
      finish();
      if (!target) return;
      ignoreClickOfDrop();
      drop.current(draggingKey, target);
    };
    window.addEventListener('pointermove', onMove, listening);
    window.addEventListener('pointerup', finishPointerDrag, listening);
    // The browser or the system has taken over the pointer: nothing is dropped.
    window.addEventListener('pointercancel', finish, listening);
  }

  return { ...shown, startPointerDrag };
}

/** Shows the drag cursor everywhere and prevents text selection. Returns a function that ends this. */
function addDragStyle(): () => void {
  const page = document.documentElement;
  page.dataset.grabbing = '';
  return () => {
    delete page.dataset.grabbing;
  };
}

/** Releasing the pointer may also cause a click event, in the same task. Later clicks are real ones. */
function ignoreClickOfDrop(): void {
  const swallow = (event: Event) => event.stopPropagation();
  window.addEventListener('click', swallow, true);
  setTimeout(() => window.removeEventListener('click', swallow, true));
}
