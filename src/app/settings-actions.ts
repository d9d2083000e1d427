/** The page actions that change a setting: each saves it, and then shows what follows from it. */
import { coordFormats } from '../core/geo/units';
import { getLocalePreference, setLocale } from '../core/i18n/translation';
import { choiceOf, type SettingChoice } from '../core/settings/setting-choices';
import { settings } from '../core/settings/settings';
import { saveSettings, scheduleSettingsSave } from '../core/settings/settings-storage';
import { setAccent } from './accent-swatches';
import { showChoice, showValue } from './settings-controls';
import { isMapPartSetting, showBrightness, showMapParts } from './settings-look';
import { settingsTable, type TableSetting } from './settings-table';

/**
 * The value first goes through choiceOf, so the settings get one of the allowed choices: the
 * select's 'off' for gloveMode is stored as false. The old value must be read before the
 * assignment, because the row's changed may compare it with the new one, as elevUnit's does. What
 * changed returns is handed back, so a caller can await a row whose follow-up is asynchronous.
 */
function changeSetting(name: TableSetting, value: unknown): unknown {
  const choice = choiceOf(name, value);
  const before = settings[name];
  Object.assign(settings, { [name]: choice });
  void saveSettings();
  const { control, show, changed } = settingsTable[name];
  if (control) showChoice(control, choice);
  show?.();
  return changed?.(before);
}

type SetterName<Name extends TableSetting> = `set${Capitalize<Name>}`;
type Setters = { [Name in TableSetting as SetterName<Name>]: (value: unknown) => unknown };

/**
 * Has to build the same names at run time as SetterName does for the compiler, since the cast to
 * Setters checks nothing.
 */
const setterName = (name: string): string => `set${name[0].toUpperCase()}${name.slice(1)}`;
const setters = Object.fromEntries(
  Object.keys(settingsTable).map((name) => [
    setterName(name),
    (value: unknown) => changeSetting(name as TableSetting, value),
  ]),
) as Setters;

/** The choice after the present one; the first after the last, and after anything else. */
const next = <Choice>(choices: readonly Choice[], value: Choice): Choice =>
  choices[(choices.indexOf(value) + 1) % choices.length];

/**
 * 'auto' can be stored but isn't part of the round: indexOf gives -1 for it, so the next choice is
 * index 0, 'off'.
 */
const nightModes: SettingChoice<'nightMode'>[] = ['off', 'on', 'red'];

/**
 * The select is filled only after setLocale has ended, and with the stored preference rather than
 * the code that was passed in.
 */
async function setAppLanguage(code: string): Promise<void> {
  await setLocale(code);
  showValue('languageSelect', getLocalePreference());
  void saveSettings();
}

function setMapBrightness(value: unknown): void {
  // The fallback to 0 stands inside the limits because Math.min and Math.max would pass NaN on.
  // '150' becomes 100, and 'bright' becomes NaN and then 0.
  settings.mapBrightness = Math.min(100, Math.max(0, Math.round(Number(value)) || 0));
  scheduleSettingsSave();
  showBrightness();
}

function setDefaultColor(color: string): void {
  settings.defaultColor = color;
  void saveSettings();
}

function setDisplayPref(name: string, isHidden: unknown): void {
  // Only the names listed in mapParts get through, so a page control can't write to some other
  // setting by this action.
  if (!isMapPartSetting(name)) return;
  settings[name] = choiceOf(name, isHidden);
  void saveSettings();
  showMapParts();
}

export const settingsActions = {
  ...setters,
  cycleCoordFormat: () => changeSetting('coordFormat', next(coordFormats, settings.coordFormat)),
  cycleNightMode: () => changeSetting('nightMode', next(nightModes, settings.nightMode)),
  setAccent,
  setAppLanguage,
  setMapBrightness,
  setDefaultColor,
  setDisplayPref,
};
