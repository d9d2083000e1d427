import { expect, test } from 'vitest';
import { avalancheStyle, earthquakeStyle, fireDetectionStyle, huntUnitStyle, reservationStyle } from './feed-styles';

test.each([
  [fireDetectionStyle({ hours_old: 6 }), '#dc2626'],
  [fireDetectionStyle({ hours_old: 6.5 }), '#f97316'],
  [fireDetectionStyle({ hours_old: 30 }), '#facc15'],
  [fireDetectionStyle({ hours_old: null }), '#facc15'],
  [earthquakeStyle({ mag: 0.5 }), '#84cc16', 4],
  [earthquakeStyle({ mag: 8 }), '#b91c1c', 22],
  [earthquakeStyle({ mag: null }), '#94a3b8', 4],
  [avalancheStyle({ danger_level: '5' }), '#231f20'],
  [avalancheStyle({ danger_level: 7 }), '#64748b'],
  [avalancheStyle({ danger_level: -1 }), '#64748b'],
  [avalancheStyle({}), '#64748b'],
  [reservationStyle({ kind: 'trust' }), '#7c3aed'],
  [reservationStyle({ kind: 'other' }), '#b45309'],
  [huntUnitStyle({ Huntable: 'Special Regulations Apply' }), '#d97706'],
  [huntUnitStyle({}), '#dc2626'],
])('%j', (style, fillColor, radius = style.radius) => {
  expect(style).toMatchObject(radius === undefined ? { fillColor } : { fillColor, radius });
});
