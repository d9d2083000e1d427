/** A word too long for its place is written smaller, and breaks only where that isn't enough. */

const places = '.ct-sheet-title, .tools-label, .layer-switch-text, .dsk-label';
const smallest = 10; // pixels
/** Otherwise letters take whole pixels each, and smaller ones not always less. */
const exactLetters = 'text-rendering: geometricPrecision';
/** Where a word would be smaller than this part of the others, the class `too-long` may give it a wider place. */
const leastShare = 5 / 6;

/**
 * How much of the longest word has room: a part of a pixel too little breaks it as well. All is read before anything
 * changes, so the page is laid out once.
 */
const readShares = (labels: HTMLElement[]): number[] =>
  labels.map((label) => {
    const text = new Range();
    text.selectNodeContents(label);
    const [room, needed] = [label, text].map((part) => part.getBoundingClientRect().width);
    return needed > room ? (room - 1) / needed : 1;
  });

/** What isn't displayed has no width: run it when a panel has opened, and when its texts or its width have changed. */
export function fitWords(parent: ParentNode): void {
  const labels = [...parent.querySelectorAll<HTMLElement>(places)].filter(({ clientWidth }) => clientWidth > 0);
  for (const { style, classList } of labels) {
    style.cssText = `overflow-wrap: normal; ${exactLetters}`;
    classList.remove('too-long');
  }
  readShares(labels).forEach((share, index) => {
    if (share < leastShare) labels[index].classList.add('too-long');
  });
  const styles = readShares(labels).map((share, index) => {
    if (share === 1) return exactLetters; // as measured
    const size = Number.parseFloat(getComputedStyle(labels[index]).fontSize) * share;
    return `font-size: ${Math.max(smallest, Math.floor(size * 10) / 10)}px; ${exactLetters}`;
  });
  labels.forEach(({ style }, index) => {
    style.cssText = styles[index];
  });
}
