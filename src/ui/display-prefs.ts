/** The user can hide parts of what lies over the map. The page's style reads the choice from the root's attributes. */
import { settings } from '../core/settings/settings';

const attributes = [
  ['hideCoords', 'data-hide-coords'],
  ['hideWeather', 'data-hide-weather'],
  ['hideScale', 'data-hide-scale'],
  ['hideControls', 'data-hide-controls'],
  ['hideTools', 'data-hide-tools'],
] as const;

export function applyDisplayPrefs(): void {
  for (const [setting, attribute] of attributes) {
    document.documentElement.setAttribute(attribute, settings[setting] ? 'on' : 'off');
  }
}
