/** Warns that another app makes the positions up. Only the user takes the warning away. */
import './mock-banner.css';
import { translateText } from '../../core/i18n/translation';
import { draw, html } from '../../ui/markup';

const warning =
  'MOCK LOCATION ACTIVE — Android is feeding this app simulated positions. The blue dot, recorded tracks and any position shared with your team are not real. Turn off the mock location app in Developer options.';

export function showMockBanner(): void {
  if (!globalThis.document || document.getElementById('qMockLocBanner')) return;
  const banner = Object.assign(document.createElement('div'), { id: 'qMockLocBanner', role: 'alert' });
  const label = translateText('Dismiss mock location warning');
  draw(
    banner,
    html`
      <span>${warning}</span>
      <button type="button" aria-label=${label} @click=${() => banner.remove()}>✕</button>
    `,
  );
  document.body.append(banner);
}
