/*
 * Opens the chooser for a point, clicks one option and checks the address given to `window.open`,
 * or what the user sees instead. `choose` replaces `window.open`, waits for the options and
 * returns the arguments of the first call, or undefined if there was none. Its index counts from
 * the top, so a phone's own map app moves the others down by one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { openDirectionsTo } from './directions';

beforeEach(() => document.body.replaceChildren());

const choices = () => [...document.querySelectorAll<HTMLElement>('.q-choice')];

async function choose(label: string, index: number): Promise<unknown> {
  const opened = vi.spyOn(window, 'open').mockReturnValue(null);
  const isDone = openDirectionsTo('46.123456789', 7.9, label);
  // A computer gets three pages and the copy option, so an index is used only once four are there.
  await expect.poll(() => choices().length).toBeGreaterThan(3);
  choices()[index].click();
  await isDone;
  return opened.mock.calls[0];
}

test.each([
  [0, 'https://www.google.com/maps/dir/?api=1&destination=46.123456789%2C7.9'],
  [1, 'https://maps.apple.com/?daddr=46.123456789%2C7.9'],
  [2, 'https://www.openstreetmap.org/directions?to=46.123456789%2C7.9'],
])('on a computer, choice %i opens %s', async (index, address) => {
  expect(await choose('Hut', index)).toEqual([address, '_blank', 'noopener']);
});

// In the third label the cut at 60 falls inside the emoji, which counts as two; its left half is
// dropped and 59 letters remain.
test.each([
  ['Hut & spring', 'Hut%20%26%20spring'],
  ['', 'QUARLITH%20point'],
  [`${'x'.repeat(59)}😀 lake`, 'x'.repeat(59)],
])('a phone offers its own map app first, for %s', async (label, name) => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue('Mozilla/5.0 (Linux; Android 15)');
  const address = `geo:46.123456789,7.9?q=46.123456789,7.9(${name})`;
  expect(await choose(label, 0)).toEqual([address, '_blank', 'noopener']);
});

test('coordinates that could not be copied are shown, to be copied by hand', async () => {
  vi.spyOn(navigator.clipboard, 'writeText').mockRejectedValue(new Error('refused'));
  vi.spyOn(document, 'execCommand').mockReturnValue(false);
  await choose('Hut', 3);
  expect(document.getElementById('qStatusBanner')?.textContent).toBe('46.123457, 7.900000');
});

test('a point without a position opens nothing', async () => {
  await openDirectionsTo('north', 7);
  expect(document.querySelector('#qChooserBackdrop.open')).toBeNull();
});
