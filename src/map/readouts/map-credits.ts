/** Who made what is on the map: the basemap, the overlays and the style tweaks. */
import { baseAttributionText, currentBaseKey } from '../basemaps/layer-catalogue';
import { currentMap } from '../map-view';
import { activeOverlays } from '../overlays/active-overlays';

/** Credits can be markup with a link. */
function readCredits(markup: string): { text: string; link?: string } {
  const { body } = new DOMParser().parseFromString(markup, 'text/html');
  return { text: body.textContent.trim(), link: body.querySelector<HTMLAnchorElement>('a[href^="https:"]')?.href };
}

/** Where their service can't be reached, some basemaps show the world map that comes with the app. */
const worldMapCredits = (): string =>
  currentBaseKey().startsWith('vector:vt-') ? 'Natural Earth · GeoNames (CC BY 4.0)' : '';

const sourceCredits = (): (string | undefined)[] =>
  Object.values(currentMap()?.getStyle()?.sources ?? {}).map((source) =>
    'attribution' in source ? source.attribution : undefined,
  );

/** Each name once, those of the basemap first. `link` is the basemap's, and among the names. */
export function mapCredits(): { names: string[]; link?: string } {
  const { text, link } = readCredits(baseAttributionText());
  const others = [
    worldMapCredits(),
    ...activeOverlays().map(([, { options }]) => options.attribution),
    ...sourceCredits(),
  ].map((markup) => readCredits(markup ?? '').text);
  const names = [text, link ?? ''].filter(Boolean);
  for (const name of others.flatMap((other) => other.split(' · ')).filter(Boolean)) {
    if (!names.some((known) => known.toLowerCase().includes(name.toLowerCase()))) names.push(name);
  }
  return { names, link };
}
