/** What a plugin may ask for, in the order in which the user reads it. */
import { markForTranslation } from '../../core/i18n/translation';

const consentTexts = {
  network: markForTranslation('Reach the internet and other computers'),
  cot: markForTranslation('Send and read TAK (CoT) messages with ATAK, WinTAK, iTAK and your TAK server'),
  location: markForTranslation("Read this device's position"),
  files: markForTranslation('Open and save files you choose'),
  items: markForTranslation('Read, add, change and delete your map items (markers, lines and areas)'),
  devices: markForTranslation('Connect to radios and other devices over USB, the network or Bluetooth'),
};

export type PluginPermission = keyof typeof consentTexts;

const permissions = new Map(Object.entries(consentTexts));
const order = [...permissions.keys()];

export const isPermission = (name: string): name is PluginPermission => permissions.has(name);

/** In English, and empty for an unknown name. */
export const permissionText = (name: string): string => permissions.get(name) ?? '';

/** Each once. */
export const sortPermissions = (names: readonly PluginPermission[]): PluginPermission[] =>
  [...new Set(names)].sort((a, b) => order.indexOf(a) - order.indexOf(b));
