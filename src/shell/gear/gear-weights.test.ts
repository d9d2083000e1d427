/*
 * Checks the sums and their wording, on items built by readGearFields so that fields left out have
 * the list's defaults.
 */
import { expect, test } from 'vitest';
import { type GearFields, readGearFields } from './gear-list';
import { baseGearWeight, formatGearWeight, sumGearWeights } from './gear-weights';

const item = (fields: Partial<GearFields>) => ({ id: 1, ...(readGearFields({ name: 'A', ...fields }) as GearFields) });

test.each([
  [[], '0 oz'],
  [[{ weight: 12.3 }], '12.3 oz'],
  [[{ weight: 16 }], '1 lb 0.0 oz'],
  [[{ weight: 0.5, unit: 'kg' }], '1 lb 1.6 oz'],
  [[{ weight: 31.97 }], '1 lb 16.0 oz'],
  [[{ weight: 2, unit: 'lb', qty: 2 }], '4 lb 0.0 oz'],
  [
    [
      { weight: 5, unit: 'stone' },
      { weight: 100, unit: 'g' },
    ],
    '8.5 oz',
  ],
])('%o weighs %s', (items, text) => {
  expect(formatGearWeight(sumGearWeights(items.map(item)))).toBe(text);
});

test('the base weight leaves out what is worn or eaten', () => {
  // The weights are 1, 10, 100 and 1000, so the sum tells which items counted: 1001 is pack and
  // the unknown kennel.
  const items = ['pack', 'worn', 'consumable', 'kennel'].map((worn, place) => item({ worn, weight: 10 ** place }));
  expect(baseGearWeight(items)).toBe(1001);
});
