import { beforeEach, expect, test, vi } from 'vitest';
import { haversineDistance, initialBearing } from '../../core/geo/great-circle';
import { getOwnPeerId } from '../links/peer-id';
import {
  applyDroneUpdate,
  droneEvents,
  ingestMavlinkJson,
  listDrones,
  listUasGeometry,
  removeDrones,
} from './drone-table';
import { buildUasGeoJson, sensorGroundPoint } from './uas-geometry';

const place = { lat: 46.5, lon: 8 };
const heard = {
  joined: vi.fn(),
  geometry: vi.fn(),
  markers: vi.fn(),
};

beforeEach(() => {
  vi.useFakeTimers();
  for (const listener of Object.values(heard)) listener.mockClear();
  droneEvents.joined.add(heard.joined);
  droneEvents.geometry.add(heard.geometry);
  droneEvents.cotMarker.add(heard.markers);
});

test('a drone is there from its first position on, keeps what it has told, and leaves nothing behind', () => {
  applyDroneUpdate(3, { battery: 80 });
  expect(listDrones()).toEqual([]);
  applyDroneUpdate(3, { ...place, altAgl: 40, headingDeg: 90 });
  applyDroneUpdate(3, { battery: 70, armed: true });
  applyDroneUpdate(3, { ...place, lat: 46.6, altAgl: 41 }); // with an unknown heading
  expect(listUasGeometry()).toMatchObject([
    { id: 3, lat: 46.6, alt: 41, hdg: 90, battery: 70, armed: true, home: null },
  ]);
  expect(heard.joined).toHaveBeenCalledExactlyOnceWith(3);
  removeDrones();
  expect([listDrones(), heard.geometry.mock.lastCall]).toEqual([[], [[]]]);
});

test('TAK gets a drone every two seconds at most', () => {
  for (let second = 0; second < 4; second++) {
    applyDroneUpdate(3, { ...place, altAgl: 40, battery: 70, armed: true });
    vi.advanceTimersByTime(1000);
  }
  expect(heard.markers.mock.calls).toHaveLength(2);
  expect(heard.markers).toHaveBeenCalledWith(
    expect.objectContaining({
      uid: `QUARL.uas.${getOwnPeerId()}.3`,
      name: 'UAS-3',
      lng: 8,
      remarks: 'Alt 40m · Bat 70% · ARMED',
    }),
  );
});

test('a bridge that names no drone has one', () => {
  ingestMavlinkJson('no JSON');
  ingestMavlinkJson('null');
  ingestMavlinkJson('{"mavpackettype":"GLOBAL_POSITION_INT","lat":465000000,"lon":80000000}');
  expect(listDrones()).toMatchObject([{ id: 1, ...place }]);
});

test('the camera looks along the gimbal, which turns with the drone', () => {
  applyDroneUpdate(3, { gimbal: { rollDeg: 0, pitchDeg: -45, yawDeg: 30 }, ...place, altAgl: 100, headingDeg: 90 });
  const [{ spi, fovCone }] = listUasGeometry();
  const from = { lat: place.lat, lng: place.lon };
  const target = { lat: spi?.lat ?? 0, lng: spi?.lon ?? 0 };
  expect(initialBearing(from, target)).toBeCloseTo(120, 3);
  expect(haversineDistance(from, target)).toBeCloseTo(100, 3);
  expect(fovCone?.coordinates[0]).toHaveLength(15);
  expect(buildUasGeoJson(listUasGeometry()).features.map(({ properties }) => properties?.kind)).toEqual(['fov', 'spi']);
});

test.each([
  ['straight down', { altAgl: 50, pitchDeg: -90 }, 0],
  ['far away', { altAgl: 100, pitchDeg: -0.1 }, 5000],
  ['above the horizon', { altAgl: 50, pitchDeg: 5 }, undefined],
  ['from the ground', { altAgl: 0, pitchDeg: -45 }, undefined],
])('a camera that looks %s', (_, camera, distance) => {
  expect(sensorGroundPoint({ ...place, yawDeg: 0, ...camera })?.groundDistanceM).toBe(distance);
});
