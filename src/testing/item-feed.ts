import { itemFeed } from '../objects/store/item-feed';

/** Notes what a link to other devices would send from now on: `+7` for item 7, `-7` for its deletion. */
export function recordSent(): string[] {
  const sent: string[] = [];
  itemFeed.add(({ changed, removed, from, isOwn }) => {
    if (from !== 'here' || isOwn) return;
    sent.push(...changed.map(({ id }) => `+${id}`), ...removed.map(({ id }) => `-${id}`));
  });
  return sent;
}
