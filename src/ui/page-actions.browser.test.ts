import { afterEach, expect, test, vi } from 'vitest';
import { addFeature, bindControls, type Feature } from './page-actions';

afterEach(() => vi.useRealTimers());

test('two presses while the actions load count once, later ones each', async () => {
  const toggle = vi.fn();
  addFeature(['toggle'], async () => ({ toggle }));
  document.body.innerHTML = '<button data-click="toggle"></button>';
  bindControls(document);
  const button = document.querySelector('button') as HTMLElement;
  button.click();
  button.click();
  await expect.poll(() => toggle.mock.calls.length).toBe(1);
  button.click();
  button.click();
  expect(toggle).toHaveBeenCalledTimes(3);
});

test('a press whose action takes long to load shows it, and says so when it fails', async () => {
  vi.useFakeTimers();
  const draw = vi.fn();
  const attempts: { resolve: (feature: Feature) => void; reject: (error: Error) => void }[] = [];
  addFeature(['draw'], () => new Promise((resolve, reject) => attempts.push({ resolve, reject })));
  document.body.innerHTML = `
    <button aria-controls="tools">Tools</button>
    <section id="tools" class="ct-sheet open"><button data-click="draw">Draw</button></section>`;
  bindControls(document);
  const [opener, button] = document.querySelectorAll('button');
  const marks = () => [opener.ariaBusy, button.ariaBusy];

  button.click();
  vi.advanceTimersByTime(199);
  expect(marks()).toEqual([null, null]);
  vi.advanceTimersByTime(1);
  expect(marks()).toEqual([null, 'true']);
  attempts[0].reject(new TypeError('Failed to fetch'));
  await vi.waitFor(() => expect(document.body.textContent).toContain('could not be loaded'));
  expect(marks()).toEqual([null, null]);

  button.click();
  document.querySelector('#tools')?.classList.remove('open'); // a sheet leaves with the choice
  vi.advanceTimersByTime(200);
  expect(marks()).toEqual(['true', null]);
  attempts[1].resolve({ draw });
  await vi.waitFor(() => expect(draw).toHaveBeenCalledOnce());
  expect(marks()).toEqual([null, null]);
});
