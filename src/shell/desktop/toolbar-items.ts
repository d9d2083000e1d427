/** The tools of the desktop toolbar and of its flyouts. */
import { translateText } from '../../core/i18n/translation';
import { startTrackRecording } from '../../objects/store/item-hooks';
import { findPageAction } from '../../ui/page-actions';

type ToolDetails = {
  /** The tool on the map that the entry starts, as `activeTool` names it. */
  armed?: string;
  /** Pressed alone, it does the same. */
  key?: string;
  only?: 'online' | 'sar';
  startsGroup?: boolean;
};
export type ToolbarItem = ToolDetails & {
  id: string;
  label: string;
  icon: string;
  /** A page action with its arguments. */
  call?: [action: string, ...args: string[]];
  /** Opens in a flyout, in place of a call. */
  menu?: ToolbarItem[];
};

type Tool = ToolbarItem & { call: [string, ...string[]] };

const tool = (id: string, label: string, icon: string, call: Tool['call'], details: ToolDetails = {}): Tool => ({
  id,
  label,
  icon,
  call,
  ...details,
});
/** Draws an item of this kind. */
const shape = (kind: string, label: string, icon: string, details: ToolDetails = {}): Tool =>
  tool(kind, label, icon, ['startAdd', kind], { armed: kind, ...details });

const group = (id: string, label: string, icon: string, menu: Tool[], details: ToolDetails = {}): ToolbarItem => ({
  id,
  label,
  icon,
  menu: menu.filter(isAvailable),
  ...details,
});

const shapes = () => [
  shape('circle', translateText('Circle'), 'tb_circle'),
  shape('buffer', translateText('Buffer'), 'buffer'),
  shape('range', translateText('Range Ring'), 'tb_range'),
  shape('sector', translateText('Sector'), 'tb_sector'),
  shape('freedraw', translateText('Free Draw'), 'tb_draw'),
  shape('highlight', translateText('Highlight'), 'highlight'),
];
const measures = () => [
  tool('distance', translateText('Distance'), 'distance', ['measureDistance'], { armed: 'measure-dist', key: '6' }),
  tool('area', translateText('Area'), 'area', ['measureArea'], { armed: 'measure-area' }),
  tool('mbearing', translateText('Bearing'), 'tb_compass', ['measureBearing'], { armed: 'measure-bearing' }),
  tool('profile', translateText('Elevation Profile'), 'profile', ['measureProfile'], { armed: 'measure-profile' }),
  tool('viewshed', translateText('Viewshed'), 'visibility', ['startViewshed'], { armed: 'viewshed' }),
  tool('navigate', translateText('Navigate to a point'), 'br_locate_heading', ['startNavigatePick'], {
    armed: 'navigate-pick',
  }),
  tool('circscale', translateText('Circular scale'), 'tb_range', ['toggleCircularScale']),
];
const bearings = () => [
  shape('bearing', translateText('Bearing Line'), 'bearing'),
  tool('heading', translateText('Heading Line'), 'tb_heading', ['startBearingFromHeading']),
  tool('sight', translateText('Bearing Sight'), 'tb_sight', ['openBearingTool']),
];
const fieldTools = () => [
  tool('track', translateText('Record Track'), 'br_record_track', ['startAdd', 'track']),
  tool('photo', translateText('Photo Waypoint'), 'photo', ['startPhotoWaypoint']),
  tool('avgwp', translateText('Average Waypoint'), 'tb_avgwp', ['startAverageWaypoint']),
  tool('share', translateText('Share Location'), 'tb_share', ['shareFieldLocation']),
];
const searchTools = () => [
  tool('aline', translateText('Assignment Line'), 'assignment-line', ['startAdd', 'assignment-line'], {
    armed: 'assignment-line',
  }),
  tool('aarea', translateText('Assignment Area'), 'assignment-area', ['startAdd', 'assignment-area'], {
    armed: 'assignment-area',
  }),
  tool('clue', translateText('Clue'), 'clue', ['startAdd', 'clue']),
  tool('opperiod', translateText('Search Period'), 'op_period', ['addOpPeriod']),
];

/** What this build has of them, with the labels in the language of the moment. */
export const toolbarItems = (): ToolbarItem[] =>
  [
    shape('marker', translateText('Marker'), 'marker', { key: '2' }),
    shape('line', translateText('Line'), 'line', { key: '3' }),
    shape('polygon', translateText('Polygon'), 'polygon', { key: '5' }),
    tool('route', translateText('Route'), 'tb_route', ['startRoutePlan'], { armed: 'route', key: '4', only: 'online' }),
    tool('pointinfo', translateText('Point Info'), 'point_info', ['activatePointInfo'], {
      armed: 'pointinfo',
      key: '7',
    }),
    group('shapes', translateText('Shapes'), 'tb_circle', shapes(), { startsGroup: true }),
    group('measure', translateText('Measure'), 'measure', measures()),
    group('bearings', translateText('Bearings'), 'bearing', bearings()),
    group('field', translateText('Field'), 'br_record_track', fieldTools()),
    group('sar', translateText('SAR'), 'clue', searchTools(), { only: 'sar' }),
    tool('plugins', translateText('Plugins'), 'extension', ['openPluginsPanel'], { startsGroup: true }),
  ].filter(isAvailable);

function isAvailable({ id, call, menu }: ToolbarItem): boolean {
  if (id === 'track' && !startTrackRecording.exists()) return false;
  return menu ? menu.length > 0 : findPageAction(call?.[0] ?? '') !== undefined;
}

/** With the entries of the flyouts in place of what opens them. */
export const flattenToolbarItems = (items = toolbarItems()): ToolbarItem[] =>
  items.flatMap((item) => item.menu ?? [item]);

export const isArmed = ({ armed }: ToolbarItem, drawMode: string | null): boolean =>
  armed !== undefined && (drawMode?.startsWith(armed) ?? false);

/** The id of the toolbar entry that the tool in use belongs to. */
export function armedToolbarItem(drawMode: string | null, items = toolbarItems()): string | undefined {
  const armedLength = (item: ToolbarItem): number =>
    Math.max(0, ...(item.menu ?? [item]).map((entry) => (isArmed(entry, drawMode) ? (entry.armed?.length ?? 0) : 0)));
  const longest = Math.max(0, ...items.map(armedLength));
  return longest > 0 ? items.find((item) => armedLength(item) === longest)?.id : undefined;
}
