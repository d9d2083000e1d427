/*
 * Runs stored records of different ages through `migrateSettings` and checks what comes out. The
 * tests go through the `migrate` helper, which lays the stored record over fresh defaults and also
 * demands that a second migration reports no change. A table row therefore checks both the result
 * and its stability. Rows name just the fields they are about; the rest comes from the defaults.
 */
import { expect, test } from 'vitest';
import { defaultSettings, type Settings } from './settings';
import { migrateSettings } from './settings-migration';

/** The record that the stored one becomes, and whether a second start changes it again. */
function migrate(stored: object | null): Settings {
  const record = defaultSettings();
  migrateSettings(record, stored);
  expect(migrateSettings(defaultSettings(), record)).toBe(false);
  return record;
}

test('a fresh record ends as the defaults with labels on', () => {
  // The defaults lack both marks, so both label steps run: off first, then on.
  expect(migrate(null)).toEqual({ ...defaultSettings(), showLabels: true, _mLabelsOptIn: 1, _mLabelsOn: 1 });
});

test('labels are switched on once, and then the choice stays', () => {
  expect(migrate({ showLabels: false }).showLabels).toBe(true);
  expect(migrate({ showLabels: false, _mLabelsOptIn: 1, _mLabelsOn: 1 }).showLabels).toBe(false);
});

// 'vector:gone' has the vector prefix but is not a known base, so it falls back to the default.
// 'constructor' would hit an inherited member if the lookup table were a plain object.
test.each([
  ['vector:quarl-fellmark', 'topo'],
  ['vector:gone', 'vector:vt-eclipse'],
  ['vector:ofm-fiord', 'vector:ofm-fiord'],
  ['eoxTerrainLight', 'topo'],
  ['esriPhysical', 'natgeo'],
  ['constructor', 'constructor'],
  ['archive:7', 'archive:7'],
])('the base %s becomes %s', (baseLayer, expected) => {
  expect(migrate({ baseLayer }).baseLayer).toBe(expected);
});

const on = { on: true, opacity: 0.6 };
// In the row with several predecessors, `tnmForests` is stored last but stands first in the
// migration's table, so its opacity of 0.6 ends up under `publiclands`.
test.each<[string, Partial<Settings>, Partial<Settings>]>([
  ['a retired overlay goes', { overlayState: { hiking: on } }, { overlayState: {} }],
  ['a moved overlay keeps its state', { overlayState: { tnmForests: on } }, { overlayState: { publiclands: on } }],
  [
    'a successor that is there already keeps its own state',
    { overlayState: { tnmForests: on, publiclands: { on: false } } },
    { overlayState: { publiclands: { on: false } } },
  ],
  [
    'of several predecessors the first of the table counts, not the first stored',
    { overlayState: { usfsOwnership: { on: false }, tnmRefuges: { on: true }, tnmForests: on } },
    { overlayState: { publiclands: on } },
  ],
  [
    'an overlay that was on turns its tweaks on',
    { overlayState: { tnmRecSites: on }, styleTweaks: ['trailheads'] },
    { overlayState: {}, styleTweaks: ['trailheads', 'camps'] },
  ],
  [
    'an overlay that was off leaves its tweak off',
    { overlayState: { tnmRail: { on: false } }, styleTweaks: [] },
    { overlayState: {}, styleTweaks: [] },
  ],
  [
    'the order names successors once',
    { overlayOrder: ['nhdHydro', 'usgsHydroCached', 'tnmRail', 'hiking', 'base:osm'] },
    { overlayOrder: ['usgsHydroCached', 'base:osm'] },
  ],
  [
    'merged tweaks are split in place',
    { styleTweaks: ['camplabels', 'camps', 'peaks'] },
    { styleTweaks: ['camps', 'viewpoints', 'peaks'] },
  ],
])('%s', (_behaviour, stored, expected) => {
  expect(migrate(stored)).toMatchObject(expected);
  // `toMatchObject` ignores surplus keys, so an overlay that should have gone is caught by
  // comparing the keys.
  expect(Object.keys(migrate(stored).overlayState)).toEqual(Object.keys(expected.overlayState ?? {}));
});

test('damaged values give way to usable ones', () => {
  const damaged = { baseLayer: 7, styleTweaks: 'peaks', overlayState: null } as object;
  expect(migrate(damaged)).toMatchObject({ baseLayer: 'vector:vt-eclipse', styleTweaks: [], overlayState: {} });
  // The string is no record at all; the second value is a record whose one entry is empty and gets
  // filtered out.
  for (const overlayState of ['on', { smoke: null }]) {
    expect(migrate({ overlayState } as object).overlayState).toEqual({});
  }
});

test('the stored record is copied, not shared', () => {
  const stored = { overlayState: { tnmForests: on } };
  // The migration has moved `tnmForests` and this adds a key; neither may show in the stored
  // object.
  migrate(stored).overlayState.other = on;
  expect(stored).toEqual({ overlayState: { tnmForests: on } });
});
