/** The style in which a saved map is drawn: its own, one of the app's that fits its data, or a generic one. */
import type { StyleSpecification } from 'maplibre-gl';
import { moduleState } from '../../core/module-state';
import { type Settings, settings } from '../../core/settings/settings';
import { glyphsUrl, spriteUrl } from '../basemaps/basemap-table';
import type { RegisteredArchive } from '../renderer/registered-archives';
import { absolutizeStyleUrls } from '../renderer/url-schemes';
import { archiveSource, plainText } from './archive-source';
import { embeddedArchiveStyle } from './embedded-archive-style';
import { buildGenericVectorStyle, readVectorLayers } from './generic-archive-style';
import { makeStyle, rasterBaseLayer } from './new-style';

/**
 * Written in lower case, because loadFittingStyle lowers the archive's names before it compares
 * them.
 */
const openMapTilesLayers = 'water waterway transportation building place landcover landuse boundary park'.split(' ');
const shortbreadLayers =
  'water_polygons water_lines street_labels place_labels boundaries land ocean streets buildings pois'.split(' ');

/**
 * Style files by path, as they were loaded. They are shared between archives, so whoever adapts
 * one must work on a copy.
 */
const state = moduleState(() => ({ styleFiles: new Map<string, StyleSpecification>() }));

export const buildArchiveStyle = async (archive: RegisteredArchive): Promise<StyleSpecification> =>
  archive.isVector ? buildVectorArchiveStyle(archive) : buildRasterArchiveStyle(archive);

/**
 * The zoom of 16 is used only when the record has none; a recorded 0 stays 0.
 */
const buildRasterArchiveStyle = ({ record, tileUrl }: RegisteredArchive): StyleSpecification =>
  makeStyle(
    {
      baseRaster: {
        type: 'raster',
        url: tileUrl,
        tileSize: 256,
        attribution: plainText(record.attribution),
        maxzoom: record.maxZoom ?? 16,
      },
    },
    [rasterBaseLayer],
  );

/** Never fails: the generic style stands in for every other one. */
export async function buildVectorArchiveStyle(archive: RegisteredArchive): Promise<StyleSpecification> {
  const style = await findVectorStyle(archive).catch((error) => {
    console.warn('[basemap] vector archive style failed', error);
    return null;
  });
  // Null means that no style fits or that loading one failed; both end in the generic style.
  return style ? absolutizeStyleUrls(style) : buildGenericVectorStyle(archive);
}

/**
 * The archive's own style comes first, but only with the settings archive and auto. If it draws
 * some of the data and is then refused, the result is null and the app's styles aren't tried. If
 * it draws none of the data, they are: a carried style for water on an archive of parcels goes on
 * to loadFittingStyle.
 */
async function findVectorStyle(archive: RegisteredArchive): Promise<StyleSpecification | null> {
  const layerIds = readVectorLayers(archive.metadata).map(({ id }) => id);
  const mode = settings.vectorArchiveStyle || 'archive';
  const embedded = mode === 'archive' || mode === 'auto' ? embeddedArchiveStyle(archive) : null;
  if (embedded && drawsSome(embedded, layerIds)) return (await isAccepted(embedded)) ? embedded : null;
  const style = await loadFittingStyle(archive, layerIds, mode);
  return style && drawsSome(style, layerIds) ? style : null;
}

/** The renderer refuses a whole style for one layer that it doesn't know. This asks the same check. */
async function isAccepted(style: StyleSpecification): Promise<boolean> {
  try {
    // Loaded on demand, as only a style that came with an archive is checked here.
    const { validateStyleMin } = await import('@maplibre/maplibre-gl-style-spec');
    const faults = validateStyleMin(style);
    // Thrown so that an invalid style and a validator that can't be loaded take the same way out,
    // through the catch below.
    if (faults.length > 0) throw new Error(faults[0].message);
    return true;
  } catch (error) {
    console.warn('[vector] the style of this map is not usable, using generic auto-style', error);
    return false;
  }
}

/** A style for other data would leave the map blank. */
const drawsSome = ({ layers }: StyleSpecification, layerIds: string[]): boolean =>
  layerIds.length === 0 ||
  layers.some((layer) => 'source-layer' in layer && layerIds.includes(layer['source-layer'] as string));

/** One of the app's own styles; null when none is for such data, or when it can't be loaded. */
async function loadFittingStyle(
  archive: RegisteredArchive,
  layerIds: string[],
  mode: Settings['vectorArchiveStyle'],
): Promise<StyleSpecification | null> {
  const lowerCaseIds = new Set(layerIds.map((id) => id.toLowerCase()));
  // With water, place and park the count is 3 and the schema is recognised; with water and place
  // alone it isn't. Capital letters don't matter here, whereas drawsSome compares names exactly.
  const hasThreeOf = (known: string[]): boolean => known.filter((id) => lowerCaseIds.has(id)).length >= 3;

  const isShortbread = archive.metadata?.schema === 'shortbread' || hasThreeOf(shortbreadLayers);
  // Tested before the chosen style, so Shortbread data gets the VersaTiles style even when the
  // setting is positron. The setting generic is respected unless the archive lists no layers,
  // since a generic style is built from that list.
  if (isShortbread && (mode !== 'generic' || layerIds.length === 0)) return loadVersatilesStyle(archive);
  // An explicit choice is loaded without a look at the schema. If it then draws none of the
  // layers, findVectorStyle drops it.
  if (mode === 'osm-bright' || mode === 'positron') return loadAppStyle(mode, archive);
  return mode !== 'generic' && hasThreeOf(openMapTilesLayers) ? loadAppStyle('osm-bright', archive) : null;
}

async function loadVersatilesStyle(archive: RegisteredArchive): Promise<StyleSpecification | null> {
  try {
    return rebindVersatilesStyle(await loadStyleFile('/styles/versatiles-eclipse.json'), archive);
  } catch (error) {
    console.warn('[vector] VersaTiles style load failed, using generic auto-style', error);
    return null;
  }
}

async function loadAppStyle(name: string, archive: RegisteredArchive): Promise<StyleSpecification | null> {
  try {
    return rebindAppStyle(await loadStyleFile(`/styles/${name}.json`), archive);
  } catch (error) {
    console.warn('[vector] bundled style load failed, using generic auto-style', error);
    return null;
  }
}

/**
 * Only a file that arrived and could be parsed is remembered, so after an error status, a timeout
 * of 15 seconds or broken JSON the next call asks again. With force-cache the browser may answer
 * from its HTTP cache even when that copy is stale.
 */
async function loadStyleFile(path: string): Promise<StyleSpecification> {
  const known = state.styleFiles.get(path);
  if (known) return known;
  const response = await fetch(path, { cache: 'force-cache', signal: AbortSignal.timeout(15_000) });
  if (!response.ok) throw new Error(`style fetch ${response.status}`);
  const style: StyleSpecification = await response.json();
  state.styleFiles.set(path, style);
  return style;
}

/**
 * The glyphs and the sprite come after the spread, so they replace those named in the file. The
 * VersaTiles style below keeps its own.
 */
export const rebindAppStyle = (style: StyleSpecification, archive: RegisteredArchive): StyleSpecification => ({
  ...replaceVectorSources(style, archive, '© OpenMapTiles © OpenStreetMap contributors'),
  glyphs: glyphsUrl,
  sprite: spriteUrl,
});

export const rebindVersatilesStyle = (style: StyleSpecification, archive: RegisteredArchive): StyleSpecification =>
  replaceVectorSources(style, archive, '© VersaTiles · © OpenStreetMap contributors');

function replaceVectorSources(
  original: StyleSpecification,
  archive: RegisteredArchive,
  usualCredit: string,
): StyleSpecification {
  // The original stays in styleFiles for the next archive. Without a copy, that archive's sources
  // would also appear in the style already given out for this one.
  const style = structuredClone(original);
  for (const [id, source] of Object.entries(style.sources)) {
    // The id stays the same because the layers refer to their source by it. Sources of other types
    // are left as they are.
    if (source.type === 'vector') style.sources[id] = archiveSource(archive, usualCredit);
  }
  return style;
}
