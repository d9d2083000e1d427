/**
 * Sheets follow a drag downwards and close with it, and a tap on a sheet's header closes it too. A sheet that could lose
 * what was typed closes by a drag only; `data-swipe` names the action that decides.
 */
import { runPageAction } from '../ui/page-actions';
import './swipe-to-close.css';

const closingDistance = 56;
/** A press that moves less than this is a tap. */
const tapDistance = 8;

const blockers = 'button, a, input, textarea, select, label, summary, [role=button], [role=slider], [data-noswipe]';
/** A list consists of these, so a drag can begin on them. */
const rows = 'button:is(.ui-row, .obj-go)';

const refusesDrag = (target: Element): boolean => target.closest(blockers)?.matches(rows) === false;

type Drag = { pointer: number; x: number; y: number; byHeader: boolean; distance: number; isMoving: boolean };

/** Whether the list under the finger, or one around it, has been scrolled down: it is to scroll back first. */
function isScrolled(from: Element, sheet: Element): boolean {
  for (let element: Element | null = from; element; element = element.parentElement) {
    if (element.scrollTop > 2) return true;
    if (element === sheet) break;
  }
  return false;
}

function drawDrag(sheet: HTMLElement, offset: number): void {
  const opacity = String(Math.max(0.35, 1 - offset / 380));
  Object.assign(sheet.style, { transition: 'none', transform: `translateY(${offset}px)`, opacity });
}

/** It slides from where it was dragged to, back or away. */
function putBack(sheet: HTMLElement): void {
  sheet.classList.remove('q-sheet-dragging');
  Object.assign(sheet.style, { transition: '', transform: '', opacity: '' });
}

export function attachSwipeToClose(sheet: HTMLElement): void {
  let drag: Drag | null = null;
  /** The click that follows a drag with the mouse is no tap. */
  let hasMoved = false;

  const close = (): void => {
    const { swipe, close: usual = '' } = sheet.dataset;
    const isFormOpen = sheet.querySelector('form:not([hidden])') !== null; // what was typed would be lost
    if (swipe || !isFormOpen) void runPageAction(swipe ?? usual);
  };

  const start = (event: PointerEvent): void => {
    const target = event.target as Element;
    if (!event.isPrimary) return;
    hasMoved = false;
    drag = null;
    if (event.button !== 0 || !sheet.classList.contains('open') || refusesDrag(target)) return;
    const byHeader = target.closest('header') !== null;
    // A mouse selects text in the sheet, and a pen scrolls it.
    if (!byHeader && (event.pointerType !== 'touch' || isScrolled(target, sheet))) return;
    drag = { pointer: event.pointerId, x: event.clientX, y: event.clientY, byHeader, distance: 0, isMoving: false };
  };

  const move = (event: PointerEvent): void => {
    if (event.pointerId !== drag?.pointer) return;
    drag.distance = event.clientY - drag.y;
    if (!drag.isMoving) {
      const isSideways = Math.abs(event.clientX - drag.x) > Math.abs(drag.distance);
      if (drag.distance < tapDistance || isSideways) return;
      drag.isMoving = true;
      hasMoved = true;
      sheet.setPointerCapture(event.pointerId); // not before, or clicks would go to the sheet
      sheet.classList.add('q-sheet-dragging');
    }
    drawDrag(sheet, Math.max(0, drag.distance));
  };

  const end = (event: PointerEvent): void => {
    if (event.pointerId !== drag?.pointer) return;
    const { isMoving, distance } = drag;
    drag = null;
    if (!isMoving) return;
    putBack(sheet);
    if (event.type === 'pointerup' && distance > closingDistance) close();
  };

  sheet.addEventListener('pointerdown', start);
  sheet.addEventListener('pointermove', move);
  sheet.addEventListener('pointerup', end);
  sheet.addEventListener('pointercancel', end);
  // Otherwise the browser scrolls from the first move on, and cancels the pointer.
  const keepTouch = (event: TouchEvent): void => {
    if (drag?.isMoving && event.cancelable) event.preventDefault();
  };
  sheet.addEventListener('touchmove', keepTouch, { passive: false });
  // The click ends the touch: nothing of it is left that could reach the map below.
  sheet.addEventListener('click', ({ target }) => {
    const isTap = !hasMoved && target instanceof Element && !target.closest(blockers);
    if (isTap && target.closest('header') && !sheet.dataset.swipe) close();
  });
}

export function initSwipeToClose(): void {
  for (const sheet of document.querySelectorAll<HTMLElement>('[data-close]')) attachSwipeToClose(sheet);
}
