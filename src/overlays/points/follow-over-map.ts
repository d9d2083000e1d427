/** Follows long work while the map stays in use: a line over the map says how far it is, with a button that stops it. */
import { followWork, type Work } from '../../offline/maps/archive-work';
import { addMessage } from '../../ui/message-stack';
import './follow-over-map.css';

/** `id` is that of the line's element. Undefined when the user has stopped the work, unless it ends with a result. */
export function followOverMap<Result>(
  id: string,
  progress: string,
  run: (work: Work) => Promise<Result>,
): Promise<Result | undefined> {
  if (!document.getElementById(id)) {
    addMessage(Object.assign(document.createElement('div'), { id, className: 'map-work' }));
  }
  return followWork(progress, run, `#${id}`);
}
