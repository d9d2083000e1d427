/** Tells a long press on the map from a tap, a drag and a pinch. */

/** Where the press began, in the viewport. */
export type PressPoint = { x: number; y: number };

type PressOptions = {
  onLongPress(point: PressPoint): void;
  /** Asked when a pointer goes down, with its event, and again without one before the press counts. */
  blocked?(event?: PointerEvent): boolean;
  setTimer?(run: () => void, delay: number): unknown;
  clearTimer?(timer: unknown): void;
};

export type LongPressDetector = ReturnType<typeof createLongPressDetector>;

const holdTime = 550; // milliseconds
const driftLimit = 10; // pixels

const interactive = [
  'button, a, input, select, textarea, label, [role="button"], [contenteditable="true"], .maplibregl-ctrl',
  '#bottomNav, #brControls, #coordBox, #weatherBox',
].join();

export const isInteractiveTarget = (target: EventTarget | null): boolean =>
  Boolean((target as Partial<Element> | null)?.closest?.(interactive));

export function createLongPressDetector({
  onLongPress,
  blocked = () => false,
  setTimer = (run, delay) => setTimeout(run, delay),
  clearTimer = (timer) => clearTimeout(timer as number),
}: PressOptions) {
  // A set, since a touch that ends sends several events: counting them would drift.
  const pointersDown = new Set<number>();
  let press: (PressPoint & { pointerId: number }) | null = null;
  let timer: unknown = null;
  let lastPointerType = '';
  let hasFired = false;

  const stopTimer = () => {
    if (timer !== null) clearTimer(timer);
    timer = null;
  };
  const cancel = () => {
    stopTimer();
    press = null;
  };
  const fire = () => {
    stopTimer();
    const point = press;
    press = null;
    if (!point || blocked()) return;
    hasFired = true;
    onLongPress({ x: point.x, y: point.y });
  };

  const handleDown = (event: PointerEvent) => {
    pointersDown.add(event.pointerId);
    lastPointerType = event.pointerType;
    hasFired = false;
    cancel();
    const isSecondary = event.pointerType === 'mouse' && event.button !== 0;
    if (pointersDown.size > 1 || isSecondary || isInteractiveTarget(event.target) || blocked(event)) return;
    press = { pointerId: event.pointerId, x: event.clientX, y: event.clientY };
    timer = setTimer(fire, holdTime);
  };
  const handleMove = (event: PointerEvent) => {
    if (event.pointerId !== press?.pointerId) return;
    if (Math.hypot(event.clientX - press.x, event.clientY - press.y) > driftLimit) cancel();
  };
  const handleUp = (event: PointerEvent) => {
    pointersDown.delete(event.pointerId);
    cancel();
  };
  /** The press stays, for the context menu event with which a browser ends a long touch. */
  const handleLoss = (event: PointerEvent) => {
    pointersDown.delete(event.pointerId);
    stopTimer();
  };
  const listeners = {
    pointerdown: handleDown,
    pointermove: handleMove,
    pointerup: handleUp,
    pointercancel: handleLoss,
    pointerleave: handleLoss,
  };

  return {
    attach(element: HTMLElement): void {
      for (const [type, listener] of Object.entries(listeners)) {
        element.addEventListener(type, listener as EventListener, { passive: true });
      }
    },
    detach(element: HTMLElement): void {
      for (const [type, listener] of Object.entries(listeners)) {
        element.removeEventListener(type, listener as EventListener);
      }
      pointersDown.clear();
      cancel();
    },
    cancel,
    /** True when the event ends a long touch, which then counts if it hasn't yet. */
    handleContextMenu(event: MouseEvent): boolean {
      const { pointerType = '', sourceCapabilities } = event as MouseEvent & {
        pointerType?: string;
        sourceCapabilities?: { firesTouchEvents?: boolean } | null;
      };
      const type = pointerType || lastPointerType;
      const isTouch = sourceCapabilities?.firesTouchEvents === true || (type !== '' && type !== 'mouse');
      if (isTouch) fire();
      return isTouch;
    },
    /** A hold is being timed. */
    get pending(): boolean {
      return timer !== null;
    },
    /** The latest press was a long one: the click that follows belongs to it. */
    get hasFired(): boolean {
      return hasFired;
    },
  };
}
