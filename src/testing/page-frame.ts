/** The page's own markup for browser tests: the frame with every panel in it. */
const panels = import.meta.glob<string>('../**/*.html', { query: '?raw', import: 'default', eager: true });

const fill = (page: string): string =>
  page.replace(/<!-- panel (\S+) -->/g, (_, panel) => fill(panels[`../${panel}.html`] ?? ''));

export function showPageFrame(): void {
  document.body.replaceChildren(
    document.createRange().createContextualFragment(fill(panels['../app/frame.html'] ?? '')),
  );
}
