/** Asks for the sizes of range rings, sectors and buffers before they are drawn. */

import { translateText } from '../../core/i18n/translation';
import { settings } from '../../core/settings/settings';
import { showFieldForm } from '../../ui/dialogs';
import { showToast } from '../../ui/toasts';
import { armTool } from './tool-control';

/** The user's units, in metres. */
const longUnit = () => (isMetric() ? { unit: 'km', metres: 1000 } : { unit: 'mi', metres: 1609.34 });
const shortUnit = () => (isMetric() ? { unit: 'm', metres: 1 } : { unit: 'ft', metres: 0.3048 });
const isMetric = (): boolean => settings.distUnit === 'metric';

const warn = (message: string): void => showToast(message, { type: 'warn' });

export async function promptRangeRings(): Promise<void> {
  // Taken before the form opens, so the label and the conversion agree even if the setting changes
  // meanwhile.
  const { unit, metres } = longUnit();
  const answers = await showFieldForm('Range Rings', [
    {
      key: 'radii',
      type: 'text',
      label: translateText('Ring radii — comma-separated ({unit})', { unit }),
      value: isMetric() ? '1, 2, 5' : '1, 2, 3',
      placeholder: 'e.g. 1, 2, 3',
    },
  ]);
  // A closed form or an empty field ends quietly and leaves the tool in use alone; only text
  // without a usable radius is warned about.
  if (!answers?.radii) return;
  // In kilometres "0,5, 2" gives 500 and 2000 metres, and so does "0,5; 2". "10,5" without a
  // semicolon is two radii, 10 and 5. `parseFloat` ignores what follows a number.
  const radii = splitNumbers(String(answers.radii)).map((radius) => Number.parseFloat(radius) * metres);
  // NaN fails this comparison too, so words are dropped along with zero and negative radii.
  const pendingRingRadii = radii.filter((radius) => radius > 0);
  if (pendingRingRadii.length === 0) warn(translateText('Enter at least one radius'));
  else armTool('range', { pendingRingRadii });
}

/** In many languages, a comma is the decimal sign: it is read as one after a lone 0, and wherever ";" separates. */
const splitNumbers = (text: string): string[] =>
  text.includes(';') ? text.replaceAll(',', '.').split(';') : text.replace(/(?<![\d.])0,(?=\d)/g, '0.').split(',');

export async function promptSector(): Promise<void> {
  const { unit, metres } = longUnit();
  const answers = await showFieldForm('Sector', [
    { key: 'b1', label: translateText('Start bearing (°, 0–360)'), value: 0 },
    { key: 'b2', label: translateText('End bearing (°, 0–360)'), value: 90 },
    { key: 'outer', label: translateText('Outer radius ({unit})', { unit }), value: 1 },
    { key: 'inner', label: translateText('Inner radius ({unit}, 0 = point)', { unit }), value: 0 },
  ]);
  if (!answers) return;
  const { b1, b2, outer, inner } = answers;
  // The inner radius isn't checked: `inner || 0` below turns NaN into 0, a sector that starts at
  // its centre.
  if ([b1, b2, outer].some(Number.isNaN)) {
    warn(translateText('Invalid sector values'));
    return;
  }
  // Sectors share the tool of the range rings, and `pendingSector` tells them apart. The name
  // keeps the bearings as typed: 300 and 30 give "Sector 300°–30°", while `b2` becomes 390.
  armTool('range', {
    pendingSector: {
      name: `Sector ${b1}°–${b2}°`,
      b1,
      // From 300° to 30° it goes on over north.
      b2: b2 < b1 ? b2 + 360 : b2,
      outer: outer * metres,
      inner: (inner || 0) * metres,
    },
  });
}

export async function promptBufferRadius(): Promise<void> {
  const { unit, metres } = shortUnit();
  const label = translateText('Buffer radius ({unit})', { unit });
  const answers = await showFieldForm('Buffer', [{ key: 'radius', label, value: isMetric() ? 30 : 100 }]);
  if (!answers) return;
  // Refuses NaN as well as zero and less. The tool gets metres: 100 ft are passed on as 30.48.
  if (answers.radius > 0) armTool('buffer', { pendingBufferRadius: answers.radius * metres });
  else warn(translateText('Invalid radius'));
}
