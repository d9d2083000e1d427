/**
 * What the menus offer that code makes: the command palette, and the rail, toolbar and point menu of the desktop
 * workspace. The palette has every entry that says `palette`, in this order. The others are laid out in their own
 * modules, which name their entries.
 */
import { translateText } from '../core/i18n/translation';
import { findPageAction } from '../ui/page-actions';

/**
 * What an entry may add to its call, icon and label. `palette` left out and `palette: {}` mean
 * different things: `team` leaves it out and so isn't in the command palette, while `plugins` has
 * an empty one and is listed there with nothing changed. `armed` has to be the tool's name and not
 * the action's: `distance` calls `measureDistance` but is armed as `measure-dist`. `shape` fills
 * it in from the kind, and because the details are spread after it, an `armed` given there would
 * win.
 */
type Details = {
  /** On the desktop. Pressed alone, the key of a tool does the same. */
  key?: string;
  /** The tool on the map that the entry starts, as `activeTool` names it. */
  armed?: string;
  /**
   * A condition for whoever shows the entry. Neither `isAvailable` nor `pickEntries` looks at it,
   * so `route` comes out of `pickEntries` with its `online` mark whether or not there is a
   * network, and the mark has to be read afterwards.
   */
  only?: 'online' | 'sar';
  /** What is different in the command palette, or nothing. */
  palette?: { label?: string; icon?: string; key?: string };
};
/**
 * `call` is a tuple with the action's name first and its arguments after it, all of them strings.
 * `entry` gets it by splitting a text at each space: `startAdd marker` becomes `['startAdd',
 * 'marker']`, and `toggleDrawer` becomes a tuple of one. An argument can therefore hold no space,
 * and a double space would add an empty argument. `Details` has no `icon` or `label` at its top
 * level, so spreading it last in `entry` can't replace those two; other wording for the palette
 * goes inside `palette`.
 */
export type MenuEntry = Details & { call: [action: string, ...args: string[]]; icon: string; label: string };

/** `call` is a page action with its argument. */
const entry = (call: string, icon: string, label: string, details: Details = {}): MenuEntry => ({
  call: call.split(' ') as MenuEntry['call'],
  icon,
  label,
  ...details,
});
/** Draws an item of this kind. */
const shape = (kind: string, icon: string, label: string, details: Details = {}): MenuEntry =>
  entry(`startAdd ${kind}`, icon, label, { armed: kind, ...details });

/** With the labels in the language of the moment. */
export const menuEntries = () => ({
  menu: entry('toggleDrawer', 'menu', translateText('Menu')),
  search: entry('toggleSearch', 'search', translateText('Search a place or coordinate'), { palette: { key: '/' } }),
  layers: entry('openLayersPanel', 'map_layers', translateText('Layers'), {
    key: 'Ctrl L',
    palette: { label: translateText('Map Layers'), key: 'L' },
  }),

  // Drawing
  marker: shape('marker', 'marker', translateText('Marker'), {
    key: '2',
    palette: { label: translateText('Add marker'), key: '⇧M' },
  }),
  line: shape('line', 'line', translateText('Line'), {
    key: '3',
    palette: { label: translateText('Add line / route'), key: '⇧L' },
  }),
  polygon: shape('polygon', 'polygon', translateText('Polygon'), {
    key: '5',
    palette: { label: translateText('Add polygon / area'), key: '⇧P' },
  }),
  route: entry('startRoutePlan', 'tb_route', translateText('Route'), { armed: 'route', key: '4', only: 'online' }),
  circle: shape('circle', 'tb_circle', translateText('Circle')),
  sector: shape('sector', 'tb_sector', translateText('Sector')),
  freedraw: shape('freedraw', 'tb_draw', translateText('Free Draw')),
  highlight: shape('highlight', 'highlight', translateText('Highlight'), {
    palette: { label: translateText('Add highlight') },
  }),
  range: shape('range', 'tb_range', translateText('Range Ring'), {
    palette: { label: translateText('Add range ring'), icon: 'range' },
  }),
  buffer: shape('buffer', 'buffer', translateText('Buffer'), { palette: { label: translateText('Add buffer') } }),
  bearing: shape('bearing', 'bearing', translateText('Bearing Line')),
  heading: entry('startBearingFromHeading', 'tb_heading', translateText('Heading Line'), {
    palette: { label: translateText('Bearing from current heading'), icon: 'bearing' },
  }),
  sight: entry('openBearingTool', 'tb_sight', translateText('Bearing Sight')),

  // In the field
  share: entry('shareFieldLocation', 'tb_share', translateText('Share Location'), {
    palette: { label: translateText('Share field location'), icon: 'send' },
  }),
  track: entry('startAdd track', 'br_record_track', translateText('Record Track'), {
    palette: { label: translateText('Record GPS track'), icon: 'track' },
  }),
  photo: entry('startPhotoWaypoint', 'photo', translateText('Photo Waypoint')),
  avgwp: entry('startAverageWaypoint', 'tb_avgwp', translateText('Average Waypoint')),

  // Measuring
  distance: entry('measureDistance', 'distance', translateText('Distance'), {
    armed: 'measure-dist',
    key: '6',
    palette: { label: translateText('Measure distance'), icon: 'measure' },
  }),
  area: entry('measureArea', 'area', translateText('Area'), {
    armed: 'measure-area',
    palette: { label: translateText('Measure area'), icon: 'measure' },
  }),
  mbearing: entry('measureBearing', 'tb_compass', translateText('Bearing'), { armed: 'measure-bearing' }),
  profile: entry('measureProfile', 'profile', translateText('Elevation Profile'), {
    armed: 'measure-profile',
    palette: { label: translateText('Elevation profile') },
  }),
  viewshed: entry('startViewshed', 'visibility', translateText('Viewshed'), { armed: 'viewshed' }),
  navigate: entry('startNavigatePick', 'br_locate_heading', translateText('Navigate to a point'), {
    armed: 'navigate-pick',
  }),
  circscale: entry('toggleCircularScale', 'tb_range', translateText('Circular scale')),
  pointinfo: entry('activatePointInfo', 'point_info', translateText('Point Info'), {
    armed: 'pointinfo',
    key: '7',
    palette: { label: translateText('Point info') },
  }),

  // Search and rescue
  aline: shape('assignment-line', 'assignment-line', translateText('Assignment Line')),
  aarea: shape('assignment-area', 'assignment-area', translateText('Assignment Area')),
  clue: entry('startAdd clue', 'clue', translateText('Clue')),
  opperiod: entry('addOpPeriod', 'op_period', translateText('Search Period')),

  // Maps and files
  items: entry('openObjPanel', 'map_items', translateText('Map Items'), { key: 'Ctrl O', palette: {} }),
  saved: entry('openSavedMapsPanel', 'folder', translateText('Saved Maps'), { palette: { icon: 'save' } }),
  offline: entry('openMapDataPanel', 'offline_tiles', translateText('Offline'), {
    palette: { label: translateText('Map Data (offline)') },
  }),
  download: entry('startAreaSelect', 'offline_tiles', translateText('Download this area offline'), { palette: {} }),
  terrain: entry('toggle3D', 'terrain', translateText('Toggle 3D terrain'), { palette: {} }),
  globe: entry('toggleGlobe', 'globe', translateText('Toggle 3D globe'), { palette: {} }),
  night: entry('cycleNightMode', 'night_mode', translateText('Cycle night mode'), { palette: {} }),
  locate: entry('toggleGPS', 'br_locate', translateText('Center on my location'), { palette: {} }),
  import: entry('importMap', 'import', translateText('Import file'), { palette: {} }),
  geojson: entry('exportMap', 'export', translateText('Export GeoJSON'), { palette: {} }),
  gpx: entry('exportGPX', 'export', translateText('Export GPX'), { palette: {} }),
  kml: entry('exportKML', 'export', translateText('Export KML'), { palette: {} }),
  print: entry('printToPDF', 'print', translateText('Print to PDF'), { palette: {} }),

  // Panels
  gear: entry('openGearPanel', 'gear_pack', translateText('Gear List'), {
    palette: { label: translateText('Gear / Pack list') },
  }),
  plugins: entry('openPluginsPanel', 'extension', translateText('Plugins'), { palette: {} }),
  team: entry('openTeamPanel', 'team', translateText('Team')),
  sync: entry('openTeamSyncPanel', 'online_mode', translateText('Team Sync'), { palette: { icon: 'team' } }),
  radio: entry('openMeshtasticRadio', 'perm_nearby', translateText('Meshtastic radio'), { palette: {} }),
  chat: entry('openTeamChatPanel', 'team', translateText('Team Chat'), { palette: {} }),
  settings: entry('openSettings', 'settings', translateText('Settings'), { key: 'Ctrl ,', palette: {} }),
  help: entry('openHelp', 'help', translateText('Help'), {
    palette: { label: translateText('Help & FAQ'), icon: 'point_info', key: '?' },
  }),
  account: entry('openAccountCard', 'account_circle', translateText('Account')),
  feedback: entry('sendFeedback', 'send', translateText('Send feedback'), { palette: {} }),
});
/**
 * Taken from the object that `menuEntries` returns, so a new entry there is a valid id at once,
 * and a misspelt or removed one fails to compile wherever a menu names it. This needs the inferred
 * return type: annotating the function with something like `Record<string, MenuEntry>` would turn
 * the ids into plain strings and lose that check.
 */
export type MenuEntryId = keyof ReturnType<typeof menuEntries>;

/** Whether this build has what it runs. */
export const isAvailable = ({ call: [action] }: MenuEntry): boolean => findPageAction(action) !== undefined;

/** Those of the ids that this build has. */
export function pickEntries(ids: readonly MenuEntryId[]): (MenuEntry & { id: MenuEntryId })[] {
  // Built once for all ids, and again on each call, because the labels are translated while the
  // object is made. A caller that keeps the result after a change of language keeps the old labels
  // too.
  const entries = menuEntries();
  // The result follows the order of `ids`, and an id given twice comes out twice. Entries whose
  // action isn't found are dropped without a gap or a message, so the result can be shorter than
  // the list asked for, or empty. Only the first part of `call` is looked up: `marker`, `circle`
  // and `clue` all run `startAdd`, so they stay or go together, whatever kind they pass. Nothing
  // here tells whether a single kind can be drawn.
  return ids.map((id) => ({ id, ...entries[id] })).filter(isAvailable);
}
