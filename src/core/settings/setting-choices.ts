/** What the settings can be. */
import {
  angleUnitNames,
  areaUnitChoices,
  coordFormats,
  distanceUnits,
  elevationUnits,
  northReferenceNames,
} from '../geo/units';

/** An absent value, and one that is none of the choices, counts as the first of them. */
export const settingChoices = {
  coordFormat: coordFormats,
  distUnit: distanceUnits,
  elevUnit: elevationUnits,
  areaUnit: areaUnitChoices,
  bearingUnit: angleUnitNames,
  northRef: northReferenceNames,

  theme: ['system', 'dark', 'light'],
  accent: ['orange', 'amber', 'green', 'teal', 'blue', 'violet'],
  nightMode: ['auto', 'off', 'on', 'red'],
  desktopDensity: ['comfortable', 'compact'],
  gloveMode: [false, true],
  colorblind: [false, true],
  keepScreenOn: [false, true],

  showLabels: [true, false],
  labelSize: ['md', 'sm', 'lg'],
  showCrosshair: [true, false],
  crosshairStyle: ['classic', 'new', 'off'],
  hideCoords: [false, true],
  hideWeather: [false, true],
  hideScale: [false, true],
  hideControls: [false, true],
  hideTools: [false, true],

  mapMode: ['recreation', 'sar'],
  vectorArchiveStyle: ['auto', 'archive', 'osm-bright', 'positron', 'generic'],

  trackDetail: ['medium', 'low', 'high', 'highest'],
  snapTo: [true, false],
  tapMeasureGps: [false, true],
  accountSync: [true, false],
} as const;

type Choices = typeof settingChoices;
export type SettingWithChoices = keyof Choices;
export type SettingChoice<Name extends SettingWithChoices> = Choices[Name][number] extends boolean
  ? boolean
  : Choices[Name][number];

export const isChoice = (name: SettingWithChoices, value: unknown): boolean =>
  (settingChoices[name] as readonly unknown[]).includes(value);

/** The choice that a value stands for: a stored one, or that of a control, which may say "on" or "off" for a switch. */
export function choiceOf<Name extends SettingWithChoices>(name: Name, value: unknown): SettingChoice<Name> {
  const [first] = settingChoices[name];
  const isSwitch = typeof first === 'boolean' && value !== undefined && value !== null;
  const choice = isSwitch ? value !== 'off' && Boolean(value) : value;
  return (isChoice(name, choice) ? choice : first) as SettingChoice<Name>;
}
