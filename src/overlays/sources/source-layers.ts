/** What the user's map sources are on the map: images of a map service, tiles, or the features of a WFS. */
import { translateText } from '../../core/i18n/translation';
import { httpError } from '../../core/service-requests';
import {
  createGeoJsonOverlay,
  createTileLayer,
  type GeoJsonOverlay,
  type TileLayer,
} from '../../map/basemaps/layer-objects';
import '../feature-popup'; // a tap on a feature asks for it
import { readServiceReport } from '../service-failure';
import { type Received, readFeatures, styleFeature } from '../service-features';
import type { CustomSource } from './custom-source';

type WmsSource = Extract<CustomSource, { kind: 'wms' }>;
type WfsSource = Extract<CustomSource, { kind: 'wfs' }>;

/** The whole feature type comes at once. */
const timeLimit = 120_000; // ms

const wfsColors = new Map([
  ['red', '#ef4444'],
  ['green', '#22c55e'],
  ['orange', '#f97316'],
]);
const usualColor = '#2563eb';

export function customSourceLayer({ id, url, opacity, service, layers, format }: WmsSource): TileLayer {
  const options = { opacity: opacity / 100, maxZoom: 21 };
  if (service === 'wmts') return createTileLayer(url, { ...options, maxNativeZoom: 19 });
  return createTileLayer(`quarl-wms://${id}/{z}/{x}/{y}`, {
    ...options,
    _isWms: true,
    _customId: id,
    _wmsUrl: url,
    _wmsLayers: layers,
    _wmsFormat: format,
  });
}

/** Fails when the service sends no features. */
export async function loadWfsSource({
  url,
  opacity,
  wfsType,
  wfsStyle,
}: WfsSource): Promise<{ layer: GeoJsonOverlay; received: Received }> {
  const query = `service=WFS&version=2.0.0&request=GetFeature&typeName=${encodeURIComponent(wfsType)}`;
  const format = 'outputFormat=application/json&srsName=EPSG:4326';
  const response = await fetch(`${url}${url.includes('?') ? '&' : '?'}${query}&${format}`, {
    signal: AbortSignal.timeout(timeLimit),
  });
  if (!response.ok) throw httpError(response, 'WFS');
  const color = wfsColors.get(wfsStyle) ?? usualColor;
  const received = parseFeatures(await response.text());
  const features = received.features.map((feature) => styleFeature(feature, { stroke: color, fillColor: color }));
  const layer = createGeoJsonOverlay({ opacity: opacity / 100 }).addData({ type: 'FeatureCollection', features });
  return { layer, received };
}

function parseFeatures(answer: string): Received {
  try {
    const received = readFeatures(JSON.parse(answer));
    if (received) return received;
  } catch {
    // no JSON
  }
  throw new Error(readServiceReport(answer) ?? translateText('the server sent no map features'));
}
