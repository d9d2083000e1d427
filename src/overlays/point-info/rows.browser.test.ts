/*
 * Checks the panel's rows as they come out in a real document. Templates are drawn into a detached
 * element, and the tests read its text or its SVG parts. Times are passed in, so the results do
 * not hang on the hour of the run.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { draw } from '../../ui/markup';
import { formatDuration } from './rows';
import { moonPicture, sunRows } from './sky-rows';

afterEach(() => void vi.useRealTimers());

const drawn = (content: Parameters<typeof draw>[1]): HTMLElement => {
  const element = document.createElement('div');
  draw(element, content);
  return element;
};
/**
 * Runs of white space become one blank, as the line breaks of the template would otherwise stand
 * in the text.
 */
const sunText = (lat: number, lng: number, time: Date | number) =>
  drawn(sunRows({ lat, lng }, Number(time))).textContent?.replace(/\s+/g, ' ');

// 3580 seconds are under an hour but round to 60 minutes; 7180 seconds round to 120 minutes, hence
// "2h 0m" and not "1h 60m".
test.each([
  ['0m', -1],
  ['60m', 59 * 60 + 40],
  ['1h 0m', 3620],
  ['2h 0m', 2 * 3600 - 20],
])('a duration reads %s', (text, seconds) => expect(formatDuration(seconds * 1000)).toBe(text));

test('the daylight left follows the sun of the point, not of the device', () => {
  const noonHere = new Date(2026, 2, 20, 12);
  // The offset is in minutes and negative east of Greenwich; the earth turns one degree in 4
  // minutes, so -60 gives 15° east.
  const here = -new Date(noonHere).getTimezoneOffset() / 4;
  expect(sunText(0, here, new Date(2026, 2, 20, 1))).toMatch(/Daylight left12h \d+m/);
  expect(sunText(0, here, new Date(2026, 2, 20, 22))).toContain('After sunset');
  // On the other side of the earth it is noon then.
  expect(sunText(0, here + 180, new Date(2026, 2, 20, 23, 59))).toMatch(/Daylight left[56]h/);
  expect(sunText(0, here + 180, new Date(2026, 2, 20, 0, 1))).toMatch(/Daylight left[56]h/);
  expect(sunText(80, here, new Date(2026, 5, 24))).toContain('Polar day/night');
});

test('the lit side of the moon is drawn: none at new moon, all at full moon, mirrored in the south', () => {
  const litParts = (phase: number, isSouth = false) =>
    drawn(moonPicture(phase, isSouth)).querySelectorAll('[fill="#f2f2f2"]');
  expect(litParts(0.98)).toHaveLength(0);
  expect(litParts(0.5)[0].tagName).toBe('circle');
  // At 0.1 the outer edge runs down the right side (sweep 1) and the shadow's edge curves back
  // with sweep 0, which leaves a crescent.
  expect(litParts(0.1)[0].getAttribute('d')).toMatch(/0 0 1 17 32A.* 0 0 0 17 2Z/);
  expect(litParts(0.1, true)[0].parentElement?.getAttribute('transform')).toContain('-1');
});
