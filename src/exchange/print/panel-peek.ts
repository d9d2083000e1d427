/**
 * On a phone or an upright tablet the print panel folds down to its title, readout and Export, so that the outline on the
 * map is in sight. Its header folds it by a tap and follows a drag; folded, a tap beside its buttons opens it.
 */
const tapDistance = 6; // pixels
const foldingShare = 0.4;

const panel = () => document.getElementById('printPanel') as HTMLElement;
const bar = () => document.getElementById('pr_fold') as HTMLElement;

const isPeeking = (): boolean => panel().classList.contains('is-peek');

export function setPeek(isPeek: boolean): void {
  panel().classList.toggle('is-peek', isPeek);
  bar().ariaExpanded = String(!isPeek);
  if (isPeek) panel().querySelector('.ct-sheet-body')?.scrollTo(0, 0);
}

/** Drawn down, the open panel folds and the folded one closes. `onFold`: as below. */
export function lowerPrintPanel(close: () => void, onFold: () => void): void {
  if (isPeeking() || getComputedStyle(bar()).display === 'none') close();
  else {
    setPeek(true);
    onFold();
  }
}

/** `onFold` runs when the user has folded it: more of the map is in sight then. */
export function wirePeek(onFold: () => void): void {
  const header = panel().querySelector('header') as HTMLElement;
  let drag: { from: number; start: number; most: number } | null = null;
  let hasMoved = false;
  const isFree = ({ target }: Event): boolean => !(target as Element).closest('.ct-sheet-close');

  const fold = (isPeek: boolean): void => {
    setPeek(isPeek);
    if (isPeek) onFold();
  };

  header.addEventListener('pointerdown', (event) => {
    hasMoved = false;
    if (!event.isPrimary || !isFree(event) || getComputedStyle(bar()).display === 'none') return;
    const wasPeeking = isPeeking();
    const folded = measure(true);
    const most = measure(false) - folded;
    setPeek(wasPeeking);
    drag = { from: event.clientY, start: wasPeeking ? most : 0, most };
  });
  header.addEventListener('pointermove', (event) => {
    if (!drag) return;
    const distance = event.clientY - drag.from;
    if (!hasMoved && Math.abs(distance) < tapDistance) return;
    if (!hasMoved) {
      hasMoved = true;
      header.setPointerCapture(event.pointerId);
      setPeek(false);
    }
    const offset = Math.min(drag.most, Math.max(0, drag.start + distance));
    Object.assign(panel().style, { transition: 'none', transform: `translateY(${offset}px)` });
  });
  const end = (event: PointerEvent): void => {
    if (drag && hasMoved) {
      const offset = Math.min(drag.most, Math.max(0, drag.start + event.clientY - drag.from));
      Object.assign(panel().style, { transition: '', transform: '' });
      fold(offset > foldingShare * drag.most);
    }
    drag = null;
    setTimeout(() => {
      hasMoved = false; // after the click that ends a drag with the mouse
    });
  };
  header.addEventListener('pointerup', end);
  header.addEventListener('pointercancel', end);
  panel().addEventListener('click', ({ target }) => {
    if (isPeeking() && !(target as Element).closest('header, button')) fold(false);
  });
  // Also Enter and Space on the bar
  header.addEventListener('click', (event) => {
    if (isFree(event) && !hasMoved) fold(!isPeeking());
  });
}

function measure(isPeek: boolean): number {
  setPeek(isPeek);
  return panel().offsetHeight;
}
