/** The tools of the desktop toolbar and of its flyouts. */
import { translateText } from '../../core/i18n/translation';
import { type MenuEntry, type MenuEntryId, pickEntries } from '../menu-entries';

export type ToolbarItem = Omit<MenuEntry, 'call'> & {
  id: string;
  /** Left out where `menu` opens in a flyout. */
  call?: MenuEntry['call'];
  menu?: ToolbarItem[];
};

const flyout = (
  id: string,
  icon: string,
  label: string,
  menu: MenuEntryId[],
  only?: ToolbarItem['only'],
): ToolbarItem => ({ id, icon, label, menu: pickEntries(menu), only });

const flyouts = (): ToolbarItem[] => [
  flyout('shapes', 'tb_circle', translateText('Shapes'), [
    'circle',
    'buffer',
    'range',
    'sector',
    'freedraw',
    'highlight',
  ]),
  flyout('measure', 'measure', translateText('Measure'), [
    'distance',
    'area',
    'mbearing',
    'profile',
    'viewshed',
    'navigate',
    'circscale',
  ]),
  flyout('bearings', 'bearing', translateText('Bearings'), ['bearing', 'heading', 'sight']),
  flyout('field', 'br_record_track', translateText('Field'), ['track', 'photo', 'avgwp', 'share']),
  flyout('sar', 'clue', translateText('SAR'), ['aline', 'aarea', 'clue', 'opperiod'], 'sar'),
];

/** What this build has of them, in groups. The last is the plugins' own. */
export const toolbarGroups = (): ToolbarItem[][] => [
  pickEntries(['marker', 'line', 'polygon', 'route', 'pointinfo']),
  flyouts().filter(({ menu }) => menu?.length),
  pickEntries(['plugins']),
];

/** With the entries of the flyouts in place of what opens them. */
export const flattenToolbarItems = (items = toolbarGroups().flat()): ToolbarItem[] =>
  items.flatMap((item) => item.menu ?? [item]);

export const isArmed = ({ armed }: Pick<ToolbarItem, 'armed'>, drawMode: string | null): boolean =>
  armed !== undefined && (drawMode?.startsWith(armed) ?? false);

/** The id of the toolbar entry that the tool in use belongs to. */
export function armedToolbarItem(drawMode: string | null, items = toolbarGroups().flat()): string | undefined {
  const armedLength = (item: ToolbarItem): number =>
    Math.max(0, ...(item.menu ?? [item]).map((entry) => (isArmed(entry, drawMode) ? (entry.armed?.length ?? 0) : 0)));
  const longest = Math.max(0, ...items.map(armedLength));
  return longest > 0 ? items.find((item) => armedLength(item) === longest)?.id : undefined;
}
