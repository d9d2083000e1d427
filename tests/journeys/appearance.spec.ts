import { expect, test } from '@playwright/test';

const pairs = [
  ['--ui-text', '--ui-panel'],
  ['--ui-text', '--ui-raised'],
  ['--ui-text', '--ui-pressed'],
  ['--ui-text', '--ui-accent-soft'],
  ['--ui-muted', '--ui-panel'],
  ['--ui-muted', '--ui-raised'],
  ['--ui-accent-text', '--ui-panel'],
  ['--ui-accent-text', '--ui-raised'],
  ['--ui-accent-text', '--ui-accent-soft'],
  ['--ui-on-accent', '--ui-accent'],
  ['--ui-on-accent', '--ui-accent-hover'],
  ['--ui-danger', '--ui-panel'],
  ['--ui-on-danger', '--ui-danger-fill'],
  ['--ui-warn', '--ui-panel'],
  ['--ui-ok', '--ui-panel'],
];

test('text has a contrast of 4.5:1 or more in every theme, night mode and accent', async ({ page }) => {
  await page.goto('/');
  const poor = await page.evaluate((colorPairs) => {
    const canvas = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true });
    const probe = document.body.appendChild(document.createElement('i'));
    const luminance = (variable: string) => {
      probe.style.color = `var(${variable})`;
      if (!canvas) throw new Error('no canvas');
      canvas.fillStyle = getComputedStyle(probe).color;
      canvas.fillRect(0, 0, 1, 1);
      const [red, green, blue] = [...canvas.getImageData(0, 0, 1, 1).data].map((value) => {
        const part = value / 255;
        return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
      });
      return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
    };
    const found: string[] = [];
    const root = document.documentElement.dataset;
    for (const theme of ['dark', 'light'])
      for (const night of ['off', 'on', 'red'])
        for (const accent of ['orange', 'amber', 'green', 'teal', 'blue', 'violet']) {
          Object.assign(root, { theme, nightmode: night, accent });
          for (const [front, back] of colorPairs) {
            const [dark, light] = [luminance(front), luminance(back)].sort((a, b) => a - b);
            const contrast = (light + 0.05) / (dark + 0.05);
            if (contrast < 4.5) found.push(`${theme} ${night} ${accent}: ${front} on ${back} ${contrast.toFixed(2)}`);
          }
        }
    return found;
  }, pairs);
  expect(poor).toEqual([]);
});
