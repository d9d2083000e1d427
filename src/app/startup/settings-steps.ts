import { timeBootPhase, timeBootPhaseSync } from '../../core/boot-trace';
import { initI18n } from '../../core/i18n/translation';
import { applySettingsMirror, settingsLoad, startSettingsLoad } from '../../core/settings/settings-storage';
import { setBootProgress } from './boot-screen';

export const startTranslation = () => timeBootPhase('i18n', () => initI18n());

const loadStoredSettings = () => timeBootPhase('loadSettings', startSettingsLoad);

/** The mirror lets the map open on its last place before the store answers; without one, start-up waits for the store. */
export async function readSettings(): Promise<void> {
  setBootProgress(8, 'Loading settings…');
  const hasMirror = timeBootPhaseSync('settingsMirror', applySettingsMirror);
  if (!hasMirror) await timeBootPhase('settingsFirstRun', loadStoredSettings);
}

export async function settleSettings(): Promise<void> {
  await timeBootPhase('settingsSettled', () => settingsLoad() ?? loadStoredSettings());
}
