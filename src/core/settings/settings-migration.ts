/** Brings stored settings up to date. A second run changes nothing. */
import { isRecord } from '../is-record';
import { defaultBaseLayer, type Settings } from './settings';

/**
 * A base with the prefix 'vector:' that is missing here is reset to the default on every load, so
 * a new vector base must be added to this set.
 */
const vectorBases = new Set([
  'vector:vt-colorful',
  'vector:vt-neutrino',
  'vector:vt-graybeard',
  'vector:vt-eclipse',
  'vector:vt-shadow',
  'vector:ofm-bright',
  'vector:ofm-positron',
  'vector:ofm-dark',
  'vector:ofm-fiord',
]);

/**
 * No target is itself a key here, which keeps a second run from renaming again.
 */
const renamedBases = new Map([
  ['vector:quarl-fellmark', 'topo'],
  ['esriPhysical', 'natgeo'],
  ['eoxTerrain', 'topo'],
  ['eoxTerrainLight', 'topo'],
  ['kartverketTopo', 'topo'],
  ['usgsShadedRelief', 'usgsTopoBase'],
]);

/**
 * These go without a successor, from the overlay states and from the order. Only overlay keys are
 * matched: 'railways' is dropped as an overlay, while `tnmRail` still turns on the style tweak of
 * that name.
 */
const retiredOverlays = [
  'hiking',
  'cycling',
  'mtb',
  'transport',
  'railways',
  'infraPower',
  'usgsContours',
  'usgsHydro',
  'boundaries',
  'places',
  'noaaEnc',
];

/** What took a retired overlay's place: another overlay, style tweaks, or nothing. */
const movedOverlays = new Map<string, { overlay?: string; tweaks?: string[] }>([
  ['usgsTopo', {}],
  ['nhdHydro', { overlay: 'usgsHydroCached' }],
  ['usgs3depHillshade', { overlay: 'usgsShadedRelief' }],
  ['tnmForests', { overlay: 'publiclands' }],
  ['tnmRefuges', { overlay: 'publiclands' }],
  ['usfsOwnership', { overlay: 'publiclands' }],
  ['tnmRail', { tweaks: ['railways'] }],
  ['tnmEmergency', { tweaks: ['medical'] }],
  ['tnmAirports', { tweaks: ['aviation'] }],
  ['tnmRecSites', { tweaks: ['camps', 'trailheads'] }],
]);

/**
 * None of the parts is a key of this map, so one pass splits everything.
 */
const splitTweaks = new Map([
  ['outdoorpois', ['peaks', 'fishing', 'boatlaunches']],
  ['camplabels', ['camps', 'viewpoints']],
  ['bizlabels', ['businesses', 'medical']],
]);

/**
 * Keeps the first of equal keys and the order: a, b, a becomes a, b.
 */
const unique = (keys: string[]): string[] => [...new Set(keys)];

function replaceBase(record: Settings): void {
  const base = record.baseLayer;
  // Renames come first: 'vector:quarl-fellmark' is not in `vectorBases` either, and would
  // otherwise end as the default instead of 'topo'.
  const renamed = renamedBases.get(base);
  if (renamed) record.baseLayer = renamed;
  else if (base?.startsWith('vector:') && !vectorBases.has(base)) record.baseLayer = defaultBaseLayer;
}

function dropRetiredOverlays({ overlayState }: Settings): void {
  for (const key of retiredOverlays) if (overlayState[key]) delete overlayState[key];
}

/**
 * Walks the table rather than the stored keys, so the outcome doesn't depend on the order in which
 * overlays were stored. An entry without `on` counts as on and brings its tweaks along.
 */
function moveOverlays(record: Settings): void {
  const { overlayState } = record;
  for (const [key, { overlay, tweaks = [] }] of movedOverlays) {
    const entry = overlayState[key];
    if (!entry) continue;
    delete overlayState[key];
    // The first predecessor to arrive fills the place; later ones, and a successor with a state of
    // its own, leave it alone.
    if (overlay) overlayState[overlay] ??= entry;
    // An overlay that was off stays off.
    if (entry.on !== false) record.styleTweaks = unique([...record.styleTweaks, ...tweaks]);
  }
}

function replaceInOrder(record: Settings): void {
  if (!Array.isArray(record.overlayOrder)) return;
  const kept = record.overlayOrder.filter((key) => !retiredOverlays.includes(key));
  // A moved key without a successor becomes an empty list, which `flatMap` drops; an unknown key
  // stays. So nhdHydro, usgsTopo, base:osm becomes usgsHydroCached, base:osm.
  record.overlayOrder = unique(
    kept.flatMap((key) => (movedOverlays.has(key) ? (movedOverlays.get(key)?.overlay ?? []) : key)),
  );
}

function splitMergedTweaks(record: Settings): void {
  if (!record.styleTweaks.some((tweak) => splitTweaks.has(tweak))) return;
  // The parts take the place of the merged tweak, and repeats go: camps, bizlabels, medical
  // becomes camps, businesses, medical.
  record.styleTweaks = unique(record.styleTweaks.flatMap((tweak) => splitTweaks.get(tweak) ?? tweak));
}

/** Labels were once made opt-in, and later on for everyone: each step runs once in a record's life. */
function resetLabels(record: Settings): void {
  // A record without marks passes through both steps and ends with labels on. With both marks set,
  // neither runs and the user's choice stands.
  if (!record._mLabelsOptIn) Object.assign(record, { showLabels: false, _mLabelsOptIn: 1 });
  if (!record._mLabelsOn) Object.assign(record, { showLabels: true, _mLabelsOn: 1 });
}

/** Copies the stored record over `record` and migrates the result. Tells whether a rule changed anything. */
export function migrateSettings(record: Settings, stored: object | null): boolean {
  // A null record copies nothing. The clone keeps the rules below, which change the record in
  // place, away from the caller's object.
  Object.assign(record, structuredClone(stored));
  // A damaged record must not keep the app from starting.
  if (typeof record.baseLayer !== 'string') record.baseLayer = defaultBaseLayer;
  // `moveOverlays` spreads this list and `splitMergedTweaks` searches it, so it has to be an array
  // before they run.
  if (!Array.isArray(record.styleTweaks)) record.styleTweaks = [];
  const { overlayState } = record;
  record.overlayState = Object.fromEntries(
    Object.entries(isRecord(overlayState) ? overlayState : {}).filter(([, entry]) => entry),
  );
  // Taken after the copy and the repairs above, so these alone don't count as a change; only the
  // rules below do.
  const before = JSON.stringify(record);
  replaceBase(record);
  dropRetiredOverlays(record);
  moveOverlays(record);
  replaceInOrder(record);
  splitMergedTweaks(record);
  resetLabels(record);
  return JSON.stringify(record) !== before;
}
