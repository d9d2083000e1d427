/** Weights of the pack list. They are summed in ounces, whatever unit each was entered in. */
import type { GearItem } from './gear-list';

const ouncesPer = new Map([
  ['oz', 1],
  ['lb', 16],
  ['g', 0.035274],
  ['kg', 35.274],
]);

export const gearWeightToOunces = ({ weight, unit, qty }: GearItem): number =>
  weight * qty * (ouncesPer.get(unit) ?? 1);

export const sumGearWeights = (items: readonly GearItem[]): number =>
  items.reduce((sum, item) => sum + gearWeightToOunces(item), 0);

/** What is on the back all the way: neither worn nor eaten. */
export const baseGearWeight = (items: readonly GearItem[]): number =>
  sumGearWeights(items.filter(({ worn }) => worn !== 'worn' && worn !== 'consumable'));

/** Such as "12.3 oz" or "1 lb 1.5 oz". */
export function formatGearWeight(ounces: number): string {
  if (ounces === 0) return '0 oz';
  const pounds = Math.floor(ounces / 16);
  const rest = `${(ounces % 16).toFixed(1)} oz`;
  return pounds > 0 ? `${pounds} lb ${rest}` : rest;
}
