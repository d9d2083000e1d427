/** How far contour lines are apart, by zoom and by the user's choice, in the unit of elevations. */
import { translateText } from '../../core/i18n/translation';
import { settings } from '../../core/settings/settings';

type Intervals = {
  choices: number[];
  /** From which zoom on lines are how far apart. */
  auto: [zoom: number, minor: number][];
  /** From which zoom on a chosen interval is drawn: the smallest that it reaches counts. */
  starts: [interval: number, zoom: number][];
};

const byUnit: Record<'ft' | 'm', Intervals> = {
  ft: {
    choices: [40, 100, 200, 400],
    auto: [
      [9, 400],
      [11, 200],
      [12, 100],
      [14, 40],
    ],
    starts: [
      [400, 9],
      [200, 10],
      [100, 11],
    ],
  },
  m: {
    choices: [10, 20, 50, 100],
    auto: [
      [9, 100],
      [11, 50],
      [12, 20],
      [14, 10],
    ],
    starts: [
      [100, 9],
      [50, 10],
      [20, 11],
    ],
  },
};

const intervals = (): Intervals => byUnit[settings.elevUnit];

export const contourIntervalChoices = (): [value: 'auto' | number, label: string][] => [
  ['auto', translateText('Auto')],
  ...intervals().choices.map((value): [number, string] => [value, `${value} ${settings.elevUnit}`]),
];

/** By the zoom from which on it holds: the interval of all lines and that of the bold ones. */
export function contourThresholds(): Record<number, [minor: number, index: number]> {
  const { auto, starts } = intervals();
  const chosen = settings.contourInterval;
  if (typeof chosen === 'number' && Number.isFinite(chosen) && chosen > 0) {
    const [, zoom] = starts.find(([interval]) => chosen >= interval) ?? [0, 12];
    return { [zoom]: [chosen, 5 * chosen] };
  }
  return Object.fromEntries(auto.map(([zoom, minor]) => [zoom, [minor, 5 * minor]]));
}
