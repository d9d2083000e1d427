/**
 * Long work on offline maps. A line follows it, with a button that stops it; below or above it stands how the last work
 * ended. Each list of offline maps has such a place, and any of them can be in sight.
 */
import { translateText } from '../../core/i18n/translation';
import { draw, html } from '../../ui/markup';
import './archive-work.css';

export type Work = {
  /** Aborted when the user stops the work. */
  stop: AbortSignal;
  show(progress: string): void;
};

const lists = '.archive-status';
/** Work that is done sooner needs no line, which would only flash. */
const patience = 250; // ms

const findPlaces = (places: string) => [...document.querySelectorAll<HTMLElement>(places)];

export function showArchiveStatus(text: string, places = lists): void {
  for (const place of findPlaces(places)) {
    place.querySelector(':scope > .archive-outcome')?.remove();
    if (text)
      place.prepend(Object.assign(document.createElement('span'), { className: 'archive-outcome', textContent: text }));
  }
}

/** Undefined when the user has stopped it. */
export async function followWork<Result>(
  progress: string,
  run: (work: Work) => Promise<Result>,
  places = lists,
): Promise<Result | undefined> {
  const aborter = new AbortController();
  const { signal: stop } = aborter;
  const lines = findPlaces(places).map((place) => {
    const line = Object.assign(document.createElement('span'), { className: 'archive-work' });
    return { place, line };
  });
  const show = (text: string) => {
    const content = html`
      <span>${text}</span>
      <button type="button" class="ui-btn" ?disabled=${stop.aborted} @click=${() => aborter.abort()}>
        ${translateText('Stop')}
      </button>
    `;
    for (const { line } of lines) draw(line, content);
  };
  const appearance = setTimeout(() => {
    for (const { place, line } of lines) place.append(line);
  }, patience);
  showArchiveStatus('', places);
  show(progress);
  try {
    return await run({ stop, show });
  } catch (error) {
    if (stop.aborted) return undefined;
    throw error;
  } finally {
    clearTimeout(appearance);
    for (const { line } of lines) line.remove();
  }
}
