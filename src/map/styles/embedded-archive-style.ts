/**
 * The style that an imported archive carries. It was written by someone else for tiles at another place: its vector
 * sources are pointed at the archive, and it may load only what styles usually load from the web.
 */
import type { LayerSpecification, SourceSpecification, StyleSpecification } from 'maplibre-gl';
import { glyphsUrl } from '../basemaps/basemap-table';
import { archiveSource, plainText } from './archive-source';
import type { RegisteredArchive } from './registered-archives';

type Fields = Record<string, unknown>;

const isFields = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Reads a style document, also one that is written as text or wrapped in a field `style`. */
export function parseStyleDocument(candidate: unknown): StyleSpecification | null {
  let value = candidate;
  while (typeof value === 'string' || (isFields(value) && value.style)) {
    if (typeof value !== 'string') {
      value = (value as Fields).style;
      continue;
    }
    try {
      value = JSON.parse(value);
    } catch {
      return null; // plain text, such as the name of a style
    }
  }
  const isStyle = isFields(value) && value.version === 8 && isFields(value.sources) && Array.isArray(value.layers);
  return isStyle ? (value as unknown as StyleSpecification) : null;
}

export function embeddedArchiveStyle(archive: RegisteredArchive): StyleSpecification | null {
  const carrier = archive.metadata ?? archive.record.sourceMeta;
  for (const field of ['style', 'maplibre_style', 'mapbox_style', 'json']) {
    const style = parseStyleDocument(carrier?.[field]);
    if (style) return rebindEmbeddedStyle(style, archive);
  }
  return null;
}

/**
 * The web and the app's own glyphs and sprites. The app's other schemes would spend the user's provider keys or read
 * saved maps.
 */
const isUsualAddress = (url: unknown): boolean =>
  typeof url === 'string' && /^(https?:\/\/|data:|\/(fonts|sprites)\/)/i.test(url);

/** The fields through which a source or a sprite loads something; `data` may also be the data itself. */
const loadsUsualAddresses = ({ url, tiles, urls, data }: Fields): boolean =>
  [url, tiles, urls, typeof data === 'string' ? data : undefined]
    .flat()
    .every((address) => address === undefined || isUsualAddress(address));

export function rebindEmbeddedStyle(original: StyleSpecification, archive: RegisteredArchive): StyleSpecification {
  const style = structuredClone(original) as StyleSpecification & { attribution?: unknown };
  const credit = plainText(archive.record.attribution) || plainText(style.attribution);
  const sources = Object.entries(style.sources as unknown as Record<string, Fields>)
    .filter(([, source]) => isFields(source) && (source.type === 'vector' || loadsUsualAddresses(source)))
    .map(([id, source]) => [id, source.type === 'vector' ? rebindSource(source, archive, credit) : credited(source)]);
  if (!sources.some(([, source]) => (source as Fields).type === 'vector')) {
    sources.push(['archive', { ...archiveSource(archive), attribution: credit }]);
  }
  style.sources = Object.fromEntries(sources) as Record<string, SourceSpecification>;

  const isDrawable = (layer: LayerSpecification): boolean =>
    isFields(layer) && (!('source' in layer) || Object.hasOwn(style.sources, layer.source as string));
  style.layers = style.layers.filter(isDrawable);
  if (style.terrain && !Object.hasOwn(style.sources, style.terrain.source)) delete style.terrain;
  if (!isUsualAddress(style.glyphs)) style.glyphs = glyphsUrl;
  if (!isUsualSprite(style.sprite)) delete style.sprite;
  return style;
}

const isUsualSprite = (sprite: unknown): boolean =>
  Array.isArray(sprite) ? sprite.every((part) => isFields(part) && isUsualAddress(part.url)) : isUsualAddress(sprite);

const credited = (source: Fields): Fields =>
  'attribution' in source ? { ...source, attribution: plainText(source.attribution) } : source;

/** What described the tiles that the style was written for goes: the archive says itself which zooms it has. */
function rebindSource(source: Fields, archive: RegisteredArchive, credit: string): Fields {
  const { tiles, tilejson, minzoom, maxzoom, bounds, scheme, encoding, ...kept } = source;
  return { ...kept, url: archive.tileUrl, attribution: plainText(source.attribution) || credit };
}
