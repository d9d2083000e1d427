/** What the colours of the public warnings mean. The legend names them as everyone does, in every language. */
export type FeedClass = readonly [label: string, color: string];

/** By the level, from 1. */
export const avalancheLevels: readonly FeedClass[] = [
  ['1 Low', '#50b848'],
  ['2 Moderate', '#fff200'],
  ['3 Considerable', '#f7941e'],
  ['4 High', '#ed1c24'],
  ['5 Extreme', '#231f20'],
];

export const huntUnitStatuses: readonly FeedClass[] = [
  ['Open', '#16a34a'],
  ['Special regulations', '#d97706'],
  ['Closed', '#dc2626'],
];
