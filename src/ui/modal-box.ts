/** What every modal box does: it keeps the keyboard to itself, can be dismissed, and gives the focus back. */
import { isDisplayed } from '../core/older-browsers';

type ModalOptions = {
  /** Ends the modal: its listeners go, and the focus returns to where it was. */
  signal: AbortSignal;
  /** Escape, or a press beside the box. Without it, only the box's own buttons end the modal. */
  dismiss?: () => void;
  /** The control that gets the focus, as a selector. */
  firstControl: string;
  focusDelay?: number;
};

/** Milliseconds in which the second tap of a double tap comes. */
const doubleTapTime = 400;

const focusable = 'a[href], button, input, select, textarea, [tabindex="0"]';

/** Puts the backdrop in front of everything, with the box inside it. */
export function openModal(backdrop: HTMLElement, box: HTMLElement, options: ModalOptions): void {
  const { signal, firstControl, focusDelay = 40 } = options;
  const focusedBefore = document.activeElement as HTMLElement | null;
  box.role = 'dialog';
  box.ariaModal = 'true';
  box.tabIndex = -1;
  backdrop.replaceChildren(box);
  document.body.append(backdrop);
  backdrop.classList.remove('closing');
  backdrop.classList.add('q-dlg-backdrop', 'open');
  listenForDismissal(backdrop, box, options);

  box.focus(); // at once, so that no key reaches the map
  const focusing = setTimeout(() => {
    const control = box.querySelector<HTMLElement>(firstControl);
    control?.focus();
    if (control instanceof HTMLInputElement) control.select();
  }, focusDelay);
  signal.addEventListener('abort', () => {
    clearTimeout(focusing);
    const hadFocus = backdrop.contains(document.activeElement) || document.activeElement === document.body;
    backdrop.classList.remove('open');
    keepTaps(backdrop);
    if (hadFocus) focusedBefore?.focus({ preventScroll: true });
  });
}

/** The second tap on a button that has closed the box must not reach what lies behind it. */
function keepTaps(backdrop: HTMLElement): void {
  const signal = AbortSignal.timeout(doubleTapTime);
  backdrop.classList.add('closing');
  backdrop.addEventListener('mousedown', (event) => event.preventDefault(), { signal }); // the focus stays
  signal.addEventListener('abort', () => backdrop.classList.remove('closing'));
}

function listenForDismissal(backdrop: HTMLElement, box: HTMLElement, { signal, dismiss }: ModalOptions): void {
  // Selecting a text can end beside the box; only a press that began there dismisses it.
  let pressBegan: EventTarget | null = backdrop;
  backdrop.addEventListener(
    'mousedown',
    (event) => {
      pressBegan = event.target;
      if (event.target === backdrop) event.preventDefault(); // the focus, and with it the Escape key, stays in the box
    },
    { signal },
  );
  backdrop.addEventListener(
    'click',
    (event) => {
      if (event.target === backdrop && pressBegan === backdrop) dismiss?.();
    },
    { signal },
  );
  const takeKey = (event: KeyboardEvent): void => {
    event.stopPropagation(); // the page's shortcuts wait
    if (event.key === 'Tab') keepTabInside(event, box);
    if (event.key !== 'Escape') return;
    event.preventDefault();
    dismiss?.();
  };
  backdrop.addEventListener('keydown', takeKey, { signal });
  // A control that goes takes the focus with it; the keys still belong to the box.
  const takeStrayKey = (event: KeyboardEvent): void => {
    const topmost = [...document.querySelectorAll('.q-dlg-backdrop.open')].at(-1);
    if (event.target !== document.body || topmost !== backdrop) return;
    box.focus();
    takeKey(event);
  };
  document.addEventListener('keydown', takeStrayKey, { signal, capture: true });
}

function keepTabInside(event: KeyboardEvent, box: HTMLElement): void {
  const controls = [...box.querySelectorAll<HTMLButtonElement>(focusable)].filter(
    (control) => !control.disabled && isDisplayed(control),
  );
  const leaving = event.shiftKey ? [controls[0], box] : [controls.at(-1)];
  if (!leaving.includes(document.activeElement as HTMLButtonElement)) return;
  event.preventDefault();
  controls.at(event.shiftKey ? -1 : 0)?.focus();
}
