import { beforeEach, expect, test, vi } from 'vitest';
import type { CotRecord } from '../../exchange/cot/cot-record';
import { decodeCotInput } from '../../exchange/cot/decode';
import { type MapView, setCurrentMap } from '../../map/map-view';
import { notificationCenter } from '../../ui/notifications';
import { listTakContacts, removeContact } from './contacts';
import { ingestCot } from './ingest';

const start = Date.UTC(2027, 0, 1, 15);
beforeEach(() => void vi.useFakeTimers({ now: start }));

const minute = 60_000;
const hour = 60 * minute;
const wait = (minutes: number) => void vi.advanceTimersByTime(minutes * minute);

/** Without `lat`, the device has no position. */
type Event = { at?: number; lat?: number; life?: number; isReplay?: boolean; heardBy?: string };

function say(uid: string, type: string, { at = Date.now(), lat = 0, life = 10_000, ...hearing }: Event): void {
  const [time, stale] = [at, at + life].map((each) => new Date(each).toISOString());
  const point = `<point lat="${lat}" lon="${lat && 8}" hae="0" ce="1" le="1"/>`;
  ingestCot(
    decodeCotInput(
      `<event version="2.0" uid="${uid}" type="${type}" time="${time}" start="${time}" stale="${stale}" how="m-g">${point}<detail><contact callsign="Tom"/></detail></event>`,
    ) as CotRecord,
    hearing,
  );
}
const call = (event: Event = {}) => say('A-9-1-1', 'b-a-o-tbl', event);
const endCall = (event: Event = {}) => say('A-9-1-1', 'b-a-o-can', event);
/** The caller's own position. */
const report = (event: Event) => say('A', 'a-f-G-U-C', event);

const heard = 'Emergency call: Tom';
const titles = () => notificationCenter.list().flatMap(({ title }) => (title.startsWith('Emergency') ? title : []));
const uids = () => listTakContacts().map(({ uid }) => uid);

/** Such as "46.5 15:10". */
function place(): string | undefined {
  const shown = listTakContacts().find(({ uid }) => uid === 'A-9-1-1');
  return shown && `${shown.lat} ${new Date(shown.ts).toISOString().slice(11, 16)}`;
}

test('a call is told once, stays when it falls silent, is told again after that, and ends with its end', () => {
  for (let repeat = 0; repeat < 5; repeat++) {
    call({ lat: 46, at: Date.now() - 100_000 }); // by a clock that is behind
    wait(1);
  }
  expect(titles()).toEqual([heard]);
  wait(60);
  expect(listTakContacts()).toMatchObject([{ uid: 'A-9-1-1', frozen: true }]);
  call({ lat: 46 });
  endCall();
  endCall();
  expect(titles()).toEqual(['Emergency call ended', heard, heard]);
  expect(uids()).toEqual([]);
});

test('a call that a server has kept is told once, however often the server repeats it', () => {
  const replay = () => {
    for (const at of [start - hour, start - hour + 10_000]) call({ lat: 46, at, isReplay: true });
    wait(60);
  };
  replay();
  replay();
  expect([titles(), uids()]).toEqual([[heard], ['A-9-1-1']]);
  removeContact('A-9-1-1'); // by the user
  replay();
  expect([titles(), uids()]).toEqual([[heard], []]);
  call({ lat: 46, at: start - hour }); // by a clock that was set back
  expect(titles()).toEqual([heard, heard]);
});

test('a call without a position is told, and again when the place is known; the notice leads to where the caller is now', () => {
  const latest = () => notificationCenter.list()[0];
  const flyTo = vi.fn();
  setCurrentMap({ getZoom: () => 15, flyTo } as unknown as MapView);
  call();
  expect(latest()).toMatchObject({ title: heard, text: 'Position unknown', hasAction: false });
  report({ lat: 46, at: start - hour, isReplay: true });
  expect(latest()).toMatchObject({ title: heard, text: expect.stringMatching(/^last seen .+/), hasAction: true });
  report({ lat: 46.5 });
  expect(latest()).toMatchObject({ title: heard, text: '', hasAction: true });
  for (const lat of [46.6, 46.7]) call({ lat });
  expect(titles()).toHaveLength(3);
  notificationCenter.open(latest().id);
  expect(flyTo).toHaveBeenCalledWith({ center: [8, 46.7], zoom: 15 });
});

test.each<[what: string, events: () => void, place: string]>([
  [
    'has lost their position',
    () => {
      report({ lat: 46 });
      wait(10);
      call({ lat: 46.5 });
      wait(1);
      call();
    },
    '46.5 15:10',
  ],
  [
    'has moved on, while a server repeats the call as it was',
    () => {
      call({ lat: 46 });
      wait(10);
      report({ lat: 46.5 });
      call({ lat: 46 });
      removeContact('A'); // by the user
      call({ lat: 46 });
    },
    '46.5 15:10',
  ],
  [
    'stays where they are, and has never been heard but by the call',
    () => {
      for (let repeat = 0; repeat < 5; repeat++) {
        wait(1);
        call({ lat: 46 });
      }
    },
    '46 15:05',
  ],
  ...[{ isReplay: true }, { heardBy: 'radio' }].map((kept): [string, () => void, string] => [
    `is known to be elsewhere than in what a server or radio has kept (${Object.keys(kept)})`,
    () => {
      report({ lat: 46.5 });
      wait(1);
      report({ lat: 46, at: start - hour, ...kept });
      call({ lat: 46.1, at: start - hour, ...kept });
      call();
    },
    '46.5 15:00',
  ]),
  [
    'was heard later on another link',
    () => {
      wait(1);
      call({ lat: 46.5 });
      call({ lat: 46, at: start });
    },
    '46.5 15:01',
  ],
  [
    'has a clock that runs ahead, until it is set right',
    () => {
      for (const tell of [report, call]) tell({ lat: 46, at: start + 3 * hour });
      wait(1);
      call({ lat: 46.5 });
      wait(1);
      call();
    },
    '46.5 15:01',
  ],
  [
    'has a clock that was set back',
    () => {
      for (const tell of [report, call]) tell({ lat: 46 });
      wait(1);
      call({ lat: 46.5, at: start - 3 * hour });
      wait(1);
      call({ at: start - 3 * hour + minute });
    },
    '46.5 12:00',
  ],
])('a call stands where its caller was last, with the time of that place, who %s', (_what, events, expected) => {
  events();
  expect(place()).toBe(expected);
});

test('what is repeated of a call that is over neither begins it again nor ends the next one', () => {
  const replay = () => {
    endCall({ at: start - 30_000, isReplay: true });
    call({ lat: 46, at: start - minute, isReplay: true });
  };
  replay();
  expect(titles()).toEqual([]);
  call({ lat: 46 });
  replay();
  expect(uids()).toEqual(['A-9-1-1']);
  wait(1);
  endCall();
  call({ lat: 46, at: start }); // on another link
  expect(uids()).toEqual([]);
  wait(1);
  call({ lat: 46 });
  endCall({ at: start + minute });
  expect([titles(), place()]).toEqual([[heard, 'Emergency call ended', heard], '46 15:02']);
});

test('a call after one that was ended by a clock ahead counts, also when only a server has kept it', () => {
  for (const tell of [call, endCall]) tell({ lat: 46, at: start + 3 * hour });
  wait(5);
  call({ lat: 46.5, isReplay: true });
  expect(place()).toBe('46.5 15:05');
});
