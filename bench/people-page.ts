/** A team on the app's map that reports as it would over a link. */
import { currentMap } from '../src/map/map-view';
import { handlePeerPosition } from '../src/sync/session/peers';
import { countOfPeople, placeOf } from './people-places';

const framesBetweenReports = 120; // 4 s of the camera's clock

function report(person: number, round: number): void {
  const member = { name: `Member ${person}`, role: 'Member', heading: (person * 7 + round * 5) % 360, ts: Date.now() };
  handlePeerPosition({ ...member, ...placeOf(person, round) }, `p${String(person).padStart(8, '0')}`);
}

/** Everybody is there at once, and reports again every 4 s, one after another. */
function showPeople(): void {
  for (let person = 0; person < countOfPeople; person++) report(person, 0);
  let reports = 0;
  let frames = 0;
  currentMap()?.on('render', () => {
    frames++;
    for (; reports < (frames * countOfPeople) / framesBetweenReports; reports++) {
      report(reports % countOfPeople, 1 + Math.floor(reports / countOfPeople));
    }
  });
}

Object.assign(globalThis, { showPeople });
