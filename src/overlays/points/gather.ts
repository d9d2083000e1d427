/** Gathers the points of the active styles for the whole view, area by area, from the Overpass servers. */
import { attempt } from '../../core/error-log';
import { formatNumber } from '../../core/i18n/locale-formatting';
import { translatePlural, translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { untilStopped, wait } from '../../core/timing';
import { getViewBounds } from '../../map/map-view';
import type { Work } from '../../offline/maps/archive-work';
import { qAlert, qConfirm } from '../../ui/dialogs';
import { followOverMap } from './follow-over-map';
import { boxContains, type GatherCell, gatherCellsForView, quarterCell } from './gather-cells';
import { overpassQuery } from './overpass-client';
import type { OverpassStyleKey } from './overpass-styles';
import {
  getOverpassStore,
  loadOverpassStores,
  saveOverpassStores,
  scheduleOverpassSave,
  unsavedMessage,
} from './poi-store';
import { activeOverpassStyles } from './poi-view';

/**
 * Only for the estimate in the question: 400 areas make 480 seconds, shown as 8 minutes.
 */
const secondsPerCell = 1.2;
/**
 * After so many answered requests a save is scheduled, so that a long gather does not keep its
 * points in memory alone until the end.
 */
const cellsPerSave = 12;
const pauseBeforeRetry = 3000; // ms
const longestPause = 9000; // ms

const state = moduleState(() => ({ isGathering: false }));

/** `pause` is the shortest one between two requests, in milliseconds. */
type Pass = { label: string; maxHosts: number; pause: number };
/**
 * One object goes through all passes of a gather, so its counters run on from the first pass into
 * the retry. `gatheredCells` counts quarters as well.
 */
type Gathering = Work & { styles: OverpassStyleKey[]; newPois: number; gatheredCells: number };

const alertUser = (message: string): Promise<boolean> => qAlert(message, { title: translateText('Gather POI Data') });

export async function gatherPoiRegion(): Promise<void> {
  const styles = activeOverpassStyles();
  if (state.isGathering) {
    await alertUser(translateText('A gather is already running.'));
  } else if (styles.length === 0) {
    await alertUser(
      translateText(
        'Turn on at least one live-OSM style first (e.g. Mountain peaks, Fishing, Trailheads, Springs & water, Passes, SAR shelters, Power lines or Parks), then gather.',
      ),
    );
  } else if (!isOnline()) {
    await alertUser(translateText('Gathering needs a network connection.'));
  } else {
    await gatherStyles(styles);
  }
}

async function gatherStyles(styles: OverpassStyleKey[]): Promise<void> {
  // The stores must be there before cells are compared with them: their `boxes` tell what needn't
  // be asked for again.
  await attempt('load-points', () => loadOverpassStores(styles));
  const view = getViewBounds();
  if (!view) return;
  const { cells, isCut } = gatherCellsForView(view);
  if (cells.length === 0) {
    await alertUser(translateText('Zoom to the area you want, then gather.'));
    return;
  }
  // The flag is looked at once more because another gather may have started while the question was
  // open. From here to where it is set nothing is awaited, so no second one can slip in between.
  if (!(await askToGather(styles, cells.length, isCut)) || state.isGathering) return;
  let isWanted = true;
  while (isWanted) isWanted = await gatherCells(styles, cells); // what is there by then isn't asked for
}

/** Returns whether the user wants to have another go at what is missing. */
async function gatherCells(styles: OverpassStyleKey[], cells: GatherCell[]): Promise<boolean> {
  state.isGathering = true;
  // Stays undefined when the user stops the work before it has a result.
  let result: { message: string; isWhole: boolean } | undefined;
  let isSaved: boolean;
  try {
    result = await followOverMap('opGatherToast', gatheringLabel(), async (work) => {
      const gathering = { ...work, styles, newPois: 0, gatheredCells: 0 };
      const missing = await runPasses(gathering, cells);
      return { message: describeResult(gathering, missing.length), isWhole: missing.length === 0 };
    });
  } finally {
    // Runs after a stop or an error too, so what has come in so far is kept. The flag is lowered
    // only after the save, which keeps a new gather from starting during it.
    scheduleOverpassSave(styles);
    isSaved = await saveOverpassStores();
    state.isGathering = false;
  }
  if (!result) return false;
  // Another go is offered only when the save went well and areas are missing. The answer is what
  // keeps the loop in `gatherStyles` running.
  if (isSaved && !result.isWhole) {
    const answers = { okLabel: translateText('Gather again'), cancelLabel: 'OK' };
    return qConfirm(result.message, { title: translateText('Gather POI Data'), ...answers });
  }
  await alertUser(isSaved ? result.message : unsavedMessage());
  return false;
}

/**
 * A function rather than a constant, so that the text is translated at each use and follows a
 * change of language.
 */
const gatheringLabel = (): string => translateText('Gathering… area');

function askToGather(styles: readonly string[], count: number, isCut: boolean): Promise<boolean> {
  const v = isCut
    ? translateText('This view is huge — gathering the {n} areas nearest the center', { n: count })
    : translatePlural('Gather all {n} area in this view', 'Gather all {n} areas in this view', count);
  const hint = translateText('Zoom in a little and gather again to cover the rest.');
  // The estimate is rounded up to whole minutes: 100 areas at 1.2 seconds are 2 minutes, and a
  // single area is 1.
  const question = translateText(
    "{v} for: {v2}.\n\nData comes from OpenStreetMap's free servers one area at a time (about {est} min), and everything is saved on the device to work offline afterwards.{v3}",
    { v, v2: styles.join(', '), est: Math.ceil((count * secondsPerCell) / 60), v3: isCut ? `\n\n${hint}` : '' },
  );
  return qConfirm(question, { title: translateText('Gather POI Data'), okLabel: translateText('Gather') });
}

function describeResult({ newPois, stop }: Gathering, missingCells: number): string {
  const missing = stop.aborted
    ? translatePlural(
        '{n} area is still missing — gather again to fill it in.',
        '{n} areas are still missing — gather again to fill them in.',
        missingCells,
      )
    : translatePlural(
        '{n} area is still busy on the servers — gather again in a few minutes to fill it in.',
        '{n} areas are still busy on the servers — gather again in a few minutes to fill them in.',
        missingCells,
      );
  // The bare number chooses between singular and plural, while `v` is the formatted one that is
  // shown. With nothing missing, `v3` is empty and the sentence drops out.
  return translatePlural(
    'Gathered {v} new POI across this region.{v3}\n\nAll saved on the device and available offline.',
    'Gathered {v} new POIs across this region.{v3}\n\nAll saved on the device and available offline.',
    newPois,
    { v: formatNumber(newPois), v3: missingCells > 0 ? ` ${missing}` : '' },
  );
}

const canGoOn = ({ stop }: Gathering): boolean => isOnline() && !stop.aborted;

/**
 * A stop ends the pause early and its rejection is swallowed, so callers have to ask `canGoOn`
 * before they go on.
 */
const pauseFor = (ms: number, { stop }: Gathering): Promise<void> => untilStopped(wait(ms), stop).catch(() => {});

/** Returns the areas that are still missing. */
async function runPasses(gathering: Gathering, cells: GatherCell[]): Promise<GatherCell[]> {
  // The first pass goes over all cells quickly; the second takes only what is missing, with more
  // hosts and longer pauses. What that one can't get either is returned, not tried a third time.
  const missing = await runPass(gathering, cells, { label: gatheringLabel(), maxHosts: 3, pause: 1100 });
  if (missing.length === 0 || !canGoOn(gathering)) return missing;
  gathering.show(translatePlural('Retrying {n} busy area…', 'Retrying {n} busy areas…', missing.length));
  await pauseFor(pauseBeforeRetry, gathering);
  return runPass(gathering, missing, { label: translateText('Retrying busy area'), maxHosts: 6, pause: 2500 });
}

const stylesNeedingBox = (styles: readonly OverpassStyleKey[], box: string): OverpassStyleKey[] =>
  styles.filter((style) => {
    // The exact text is looked up first, as this is quick. The search through the boxes then finds
    // larger ones: a quarter "46,8,46.1,8.1" is covered by the gathered cell "46,8,46.2,8.2".
    const { boxes } = getOverpassStore(style);
    return !boxes.has(box) && ![...boxes].some((gathered) => boxContains(gathered, box));
  });

/** Whether the servers were asked for all that is in the view, also where they had no points. */
export function isViewGathered(style: OverpassStyleKey): boolean {
  // The cells must be cut and joined just as in gathering, since the boxes are stored as these
  // texts. Without a view there is nothing to gather, which counts as done.
  const view = getViewBounds();
  return (
    !view || gatherCellsForView(view).cells.every((cell) => stylesNeedingBox([style], cell.join(',')).length === 0)
  );
}

async function runPass(gathering: Gathering, cells: GatherCell[], pass: Pass): Promise<GatherCell[]> {
  const missing: GatherCell[] = [];
  // A copy, because `gatherCell` changes its pause as the servers answer, while `pass.pause` stays
  // the lower limit.
  const pace = { ...pass };
  for (const [index, cell] of cells.entries()) {
    // The cell at hand has not been asked for yet, so it counts as missing together with all that
    // follow.
    if (!canGoOn(gathering)) return [...missing, ...cells.slice(index)];
    const [position, count, newPois] = [index + 1, cells.length, gathering.newPois].map((value) => formatNumber(value));
    gathering.show(`${pass.label} ${position} / ${count} · ${newPois} new POIs`);
    // A cell of which one quarter failed is missing as a whole, but on a retry its finished
    // quarters are skipped by their own boxes.
    if (!(await gatherCell(gathering, cell, pace, pass.pause))) missing.push(cell);
  }
  return missing;
}

/** Where there is more than a server sends at once, the quarters are asked for. False when something is missing. */
async function gatherCell(gathering: Gathering, cell: GatherCell, pace: Pass, shortestPause: number): Promise<boolean> {
  const box = cell.join(',');
  const styles = stylesNeedingBox(gathering.styles, box);
  // Returns before the pause, so cells that are already there cost no time.
  if (styles.length === 0) return true;
  const options = { timeout: 25, maxHosts: pace.maxHosts, signal: gathering.stop };
  const { ok, added, busy, cutOff = [] } = await overpassQuery(styles, box, options);
  // Undefined also when the cell is too small to be cut further; its answer is then taken as it
  // is, which ends the recursion.
  const quarters = cutOff.length > 0 ? quarterCell(cell) : undefined;
  const noteGathered = (style: OverpassStyleKey) => void getOverpassStore(style).boxes.add(box);
  if (ok) {
    // Styles whose answer was cut off are not noted yet. Otherwise their quarters would seem to be
    // covered by this box and would be skipped.
    for (const style of styles) if (!quarters || !cutOff.includes(style)) noteGathered(style);
    gathering.newPois += added;
    gathering.gatheredCells++;
    if (gathering.gatheredCells % cellsPerSave === 0) scheduleOverpassSave(gathering.styles);
    // The pause shrinks by a fifth after a good answer and grows when servers are busy: from 1100
    // ms to 1980, 3564, 6415 and then 9000, the limit.
    pace.pause = Math.max(shortestPause, Math.round(pace.pause * 0.8));
  } else if (busy) {
    pace.pause = Math.min(longestPause, Math.round(pace.pause * 1.8));
  }
  // Comes before the quarters too, so that their first request keeps its distance from this one.
  await pauseFor(pace.pause, gathering);
  if (!quarters) return ok;
  for (const quarter of quarters) {
    // The quarters ask only for the styles that were cut off, as the others have this box noted.
    // The first failure ends the cell; quarters done before it stay noted.
    if (!canGoOn(gathering) || !(await gatherCell(gathering, quarter, pace, shortestPause))) return false;
  }
  // Only now, with all four quarters there, is the whole box true for these styles as well.
  cutOff.forEach(noteGathered);
  return true;
}
