/** Loaded settings may hold what this version doesn't know. It is put right for this page; the store keeps it. */
import { readLocalText } from '../storage/local-text';
import { choiceOf, isChoice, type SettingWithChoices, settingChoices } from './setting-choices';
import { defaultSettings, type Settings } from './settings';

/** In local storage, where the page's head finds them before the first paint. */
export const headCopyKeys = { theme: 'quarlith_theme', accent: 'quarlith_accent' } as const;

const readHeadCopy = (name: string): string | null =>
  name in headCopyKeys ? readLocalText(headCopyKeys[name as keyof typeof headCopyKeys]) : null;

export function repairSettings(record: Settings): void {
  const defaults = defaultSettings();
  for (const name of Object.keys(settingChoices) as SettingWithChoices[]) {
    const value = isChoice(name, record[name]) ? record[name] : (readHeadCopy(name) ?? record[name]);
    if (value !== undefined) Object.assign(record, { [name]: choiceOf(name, value) });
  }
  for (const name of ['styleTweaks', 'styleTweaksOff', 'catalogHidden'] as const) {
    if (!Array.isArray(record[name])) record[name] = defaults[name];
  }
  if (!Number.isFinite(record.mapBrightness)) record.mapBrightness = defaults.mapBrightness;
  if (!/^#[\da-f]{6}$/i.test(record.defaultColor)) record.defaultColor = defaults.defaultColor;
}
