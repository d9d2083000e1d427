import { expect, test, vi } from 'vitest';
import { addFeature, bindControls } from './page-actions';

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
