/** The progress of start-up, shown where the page has a boot screen. */

const element = (id: string): HTMLElement | null => document.getElementById(id);

/**
 * The percentage is held between 0 and 100. The bar gets the exact value and the text the rounded
 * one: 56.4 shows as "56%". A call without a stage leaves the last stage text standing.
 */
export function setBootProgress(percent: number, stage?: string): void {
  const bar = element('bootSquares');
  if (!bar) return;
  const value = Math.min(100, Math.max(0, percent));
  const rounded = String(Math.round(value));
  bar.style.setProperty('--boot-pct', String(value));
  bar.setAttribute('aria-valuenow', rounded);
  const percentText = element('bootPct');
  if (percentText) percentText.textContent = `${rounded}%`;
  if (!stage) return;
  bar.setAttribute('aria-valuetext', stage);
  const stageText = element('bootStage');
  if (stageText) stageText.textContent = stage;
}

/**
 * The class also marks that hiding has begun, so a second call within the 600 ms does nothing;
 * after that the element is gone.
 */
export function hideBootSplash(): void {
  const screen = element('bootSplash');
  if (!screen || screen.classList.contains('hide')) return;
  setBootProgress(100, 'Ready');
  screen.classList.add('hide');
  setTimeout(() => screen.remove(), 600);
}
