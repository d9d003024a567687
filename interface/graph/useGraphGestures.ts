import {
  type FocusEvent,
  type KeyboardEvent,
  type PointerEvent,
  type SyntheticEvent,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';
import type { GraphView } from './frame';
import type { Point } from './layout';

/** In pixels. A press during which the pointer moves less is a click. */
const DRAG_THRESHOLD = 4;
const ZOOM_PER_WHEEL_STEP = 0.0018;

interface Press {
  pointerId: number;
  /** Where the press began, in coordinates of the window. */
  start: Point;
  view: GraphView;
  /** Null if the background was pressed. */
  nodeKey: string | null;
  hasMoved: boolean;
}

interface GestureTargets {
  view: GraphView;
  moveTo(x: number, y: number): void;
  zoom(factor: number, x: number, y: number): void;
  drag(nodeKey: string, point: Point): void;
  /** The node that is drawn at a point of the canvas. */
  findNode(at: Point): string | null;
  onSelect(nodeKey: string): void;
  onOpen(nodeKey: string): void;
}

const focusedNode = ({ target }: SyntheticEvent): string | null =>
  target instanceof Element ? target.getAttribute('data-graph-node') : null;

/** Pan, zoom, drag, select and open: event handlers on the drawing instead of on each of its thousands of discs. */
export function useGraphGestures(targets: GestureTargets) {
  const { view, moveTo, zoom, drag, findNode, onSelect, onOpen } = targets;
  const [drawing, setDrawing] = useState<SVGSVGElement | null>(null);
  const [hoveredKey, setHoveredKey] = useState<string | null>(null);
  const [keyboardKey, setKeyboardKey] = useState<string | null>(null);
  const [isPanning, setIsPanning] = useState(false);
  const press = useRef<Press | null>(null);
  // For double clicks: the drawing captures the pointer, so their event doesn't tell which disc was clicked.
  const lastPressedKey = useRef<string | null>(null);

  function clientToViewBox(x: number, y: number): Point {
    const transformation = drawing?.getScreenCTM();
    return transformation ? new DOMPoint(x, y).matrixTransform(transformation.inverse()) : { x: 0, y: 0 };
  }

  const onWheel = useEffectEvent((event: WheelEvent) => {
    event.preventDefault();
    const { x, y } = clientToViewBox(event.clientX, event.clientY);
    zoom(Math.exp(-event.deltaY * ZOOM_PER_WHEEL_STEP), x, y);
  });
  useEffect(() => {
    // Not `onWheel`: React's wheel listeners are passive and can't stop the page from scrolling.
    const listener = (event: WheelEvent) => onWheel(event);
    drawing?.addEventListener('wheel', listener, { passive: false });
    return () => drawing?.removeEventListener('wheel', listener);
  }, [drawing]);

  function onPointerDown(event: PointerEvent<SVGSVGElement>) {
    if (event.button !== 0) return;
    const nodeKey = findNode(clientToViewBox(event.clientX, event.clientY));
    event.currentTarget.setPointerCapture?.(event.pointerId);
    const start = { x: event.clientX, y: event.clientY };
    press.current = { pointerId: event.pointerId, start, view, nodeKey, hasMoved: false };
    lastPressedKey.current = nodeKey;
    setIsPanning(nodeKey === null);
    if (nodeKey === null) setHoveredKey(null);
  }

  function onPointerMove(event: PointerEvent) {
    const pressed = press.current;
    const at = clientToViewBox(event.clientX, event.clientY);
    if (!pressed) setHoveredKey(findNode(at));
    if (pressed?.pointerId !== event.pointerId) return;
    const { start, nodeKey } = pressed;
    if (nodeKey === null) {
      const from = clientToViewBox(start.x, start.y);
      moveTo(pressed.view.x + at.x - from.x, pressed.view.y + at.y - from.y);
      return;
    }
    const travel = Math.hypot(event.clientX - start.x, event.clientY - start.y);
    if (!pressed.hasMoved && travel < DRAG_THRESHOLD) return;
    pressed.hasMoved = true;
    drag(nodeKey, { x: (at.x - view.x) / view.k, y: (at.y - view.y) / view.k });
  }

  function endPress(event: PointerEvent, isClick: boolean) {
    const pressed = press.current;
    if (pressed?.pointerId !== event.pointerId) return;
    press.current = null;
    setIsPanning(false);
    if (!isClick || !pressed.nodeKey || pressed.hasMoved) return;
    setHoveredKey(null);
    onSelect(pressed.nodeKey);
  }

  function onKeyDown(event: KeyboardEvent) {
    const nodeKey = focusedNode(event);
    if (!nodeKey || (event.key !== 'Enter' && event.key !== ' ')) return;
    event.preventDefault();
    event.stopPropagation();
    onSelect(nodeKey);
  }

  return {
    hoveredKey,
    keyboardKey,
    isPanning,
    handlers: {
      ref: setDrawing,
      onPointerDown,
      onPointerMove,
      onPointerUp: (event: PointerEvent) => endPress(event, true),
      onPointerLeave: (event: PointerEvent) => {
        endPress(event, true);
        setHoveredKey(null);
      },
      onPointerCancel: (event: PointerEvent) => endPress(event, false),
      onDoubleClick: () => lastPressedKey.current && onOpen(lastPressedKey.current),
      // Ignores the focus that a click sets: as long as it lasted, hovering would highlight no other disc.
      onFocus: (event: FocusEvent) =>
        setKeyboardKey(event.target.matches(':focus-visible') ? focusedNode(event) : null),
      onBlur: () => setKeyboardKey(null),
      onKeyDown,
    },
  };
}
