/** The commands of the developer console, in the order of its help. */
import { host } from '../../core/host';
import { findPageAction } from '../../ui/page-actions';

/**
 * How a command writes a line to the console; `run` in developer-console.ts hands it in.
 */
type Print = (text: string) => void;
/**
 * What `run` returns is awaited by the console, so a command may be synchronous or return a
 * promise; a throw and a rejection both end up as an `error:` line.
 */
type Command = { description: string; run: (print: Print) => unknown };

/**
 * The action is looked up when the command runs, not when the table is built, so a page action
 * that is added later is still found. It gets no arguments, and its result is returned so that the
 * console can wait for it.
 */
const callAction =
  (name: string): Command['run'] =>
  (print) => {
    const action = findPageAction(name);
    return action ? action() : print(`unavailable: window.${name}() not found`);
  };

/**
 * Asks the device anew on each run. A host without `location` makes `device` undefined, which
 * leads to the text for the web.
 */
async function reportLocation(print: Print): Promise<void> {
  const device = await host().location?.diagnostics();
  if (!device) {
    print('web build — GPS uses the browser; check the padlock/site-settings menu.');
    return;
  }
  const { playServices } = device;
  print(`device      ${device.manufacturer} ${device.model} (Android ${device.release}, API ${device.sdkInt})`);
  print(`permission  fine=${device.fine} coarse=${device.coarse}`);
  print(`location on ${device.servicesEnabled}   gps=${device.gpsProvider} network=${device.networkProvider}`);
  print(`play svcs   ${playServices}${playServices === 'ok' ? '' : ' (using the GPS chip directly)'}`);
}

/**
 * Names must be in lower case with single spaces, since the typed line is brought to that form
 * before the lookup. The words `export ` and `import ` at the start put a command in the short
 * lists.
 */
const table: [name: string, description: string, run: Command['run']][] = [
  ['gather', 'gather POIs for the current map view', callAction('gatherPoiRegion')],
  ['gps', 'report location permission / GPS state', reportLocation],
  ['export map', 'export map objects as GeoJSON (.quarl)', callAction('exportMap')],
  ['export gpx', 'export map objects as GPX', callAction('exportGPX')],
  ['export kml', 'export map objects as KML', callAction('exportKML')],
  ['export csv', 'export markers/waypoints as CSV', callAction('exportCSV')],
  ['export pois', 'export the POI database as JSON', callAction('exportPoiData')],
  ['export gear', 'export the gear list as JSON', callAction('exportGearJSON')],
  ['export gear csv', 'export the gear list as CSV', callAction('exportGearCSV')],
  ['export team', 'export team members as JSON', callAction('exportTeamJSON')],
  ['export team csv', 'export team members as CSV', callAction('exportTeamCSV')],
  ['import map', 'import GeoJSON / GPX / KML / KMZ / .quarl', callAction('importMap')],
  ['import pois', 'merge a POI JSON file into this device', callAction('importPoiData')],
  ['import gear', 'import a gear list file', callAction('importGearFile')],
  ['import team', 'import a team members file', callAction('importTeamFile')],
  ['import saved', 'import a saved-map file', callAction('importSavedMap')],
];

/**
 * A Map keeps the order of the table for the help and has no inherited keys, so typing
 * `constructor` finds nothing.
 */
export const commands = new Map(
  table.map(([name, description, run]): [string, Command] => [name, { description, run }]),
);
