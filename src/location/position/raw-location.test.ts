/*
 * Checks that many subscribers share one start and one stop of the plugin, that starts and stops
 * wait for each other, and that an error about location services is told only when the diagnostics
 * confirm it.
 */
import { expect, test, vi } from 'vitest';
import { fakeLocationPlugin } from '../../testing/location-plugin';
import { createRawLocationStream } from './raw-location';

const fix = { coords: { latitude: 47, longitude: 8 } };

test('one subscription at the plugin serves all, also when one of them fails', async () => {
  const { plugin, emit } = fakeLocationPlugin({ getLastKnown: vi.fn(async () => fix) });
  const stream = createRawLocationStream(() => plugin);
  vi.spyOn(console, 'error').mockReturnValue();
  const failing = vi.fn(() => {
    throw new Error('broken');
  });
  const heard = vi.fn();
  const [endFirst, endSecond] = await Promise.all([
    stream.subscribe(failing, vi.fn()),
    stream.subscribe(heard, vi.fn()),
  ]);
  emit('location', fix);
  // Has no coordinates, so nobody hears of it.
  emit('location', {});
  // `heard` gets two: the emitted position and the last known one, which is requested once per
  // start.
  expect([plugin.startUpdates, plugin.getLastKnown, heard].map((call) => vi.mocked(call).mock.calls.length)).toEqual([
    1, 1, 2,
  ]);
  endFirst();
  // Ending twice must not count as the other subscriber's end.
  endFirst();
  emit('location', fix);
  expect(heard).toHaveBeenCalledTimes(3);
  expect(plugin.stopUpdates).not.toHaveBeenCalled();
  endSecond();
  await expect.poll(() => plugin.stopUpdates).toHaveBeenCalledOnce();
});

test('a slow stop does not end the positions of the next start', async () => {
  const order: string[] = [];
  const { plugin } = fakeLocationPlugin({
    startUpdates: async () => void order.push('start'),
    stopUpdates: async () => {
      await new Promise((resolve) => setTimeout(resolve, 20));
      order.push('stop');
    },
  });
  const stream = createRawLocationStream(() => plugin);
  const end = await stream.subscribe(vi.fn(), vi.fn());
  end();
  // The stop takes 20 ms, so after 5 ms the next subscription arrives in the middle of it.
  await new Promise((resolve) => setTimeout(resolve, 5)); // it is stopping
  await stream.subscribe(vi.fn(), vi.fn());
  expect(order).toEqual(['start', 'stop', 'start']);
});

// Only the third row has both the event and the diagnostics saying that location is off.
test.each([
  [{ enabled: true }, { servicesEnabled: false }, 0],
  [{ enabled: false }, { servicesEnabled: true }, 0],
  [{ enabled: false }, { servicesEnabled: false }, 1],
])('after the change %o, diagnostics of %o make %i errors', async (change, diagnostics, count) => {
  const { plugin, emit } = fakeLocationPlugin({ diagnostics: async () => diagnostics });
  const onError = vi.fn();
  await createRawLocationStream(() => plugin).subscribe(vi.fn(), onError);
  emit('providerChange', change);
  // Lets the promise of the diagnostics settle before counting.
  await new Promise((resolve) => setTimeout(resolve));
  expect(onError).toHaveBeenCalledTimes(count);
});
