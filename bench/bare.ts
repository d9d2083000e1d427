/**
 * The page that the app is measured against: the renderer and nothing else, with the style that the app has made, on the
 * same tiles.
 */
import { addProtocol, Marker, Map as RendererMap, type StyleSpecification, setWorkerUrl } from 'maplibre-gl';
import workerUrl from 'maplibre-gl/dist/maplibre-gl-worker.mjs?worker&url';
import { Protocol } from 'pmtiles';
import 'maplibre-gl/dist/maplibre-gl.css';
import './camera-path';
import { countOfPeople, placeOf } from './people-places';

setWorkerUrl(workerUrl);
addProtocol('pmtiles', new Protocol().tile);
const { appStyle: style } = globalThis as unknown as { appStyle: StyleSpecification };
for (const source of Object.values(style.sources)) {
  if (source.type !== 'vector') continue;
  // The app's own kinds of addresses: a tile service's stands at the end, and a file of the app has its name.
  source.tiles = source.tiles?.map((address) => address.split('|').at(-1) ?? '');
  source.url = source.url?.replace('pmtiles://quarl-', `pmtiles://${location.origin}/data/`);
  for (const key of ['tiles', 'url'] as const) if (!source[key]) delete source[key];
}

const map = new RendererMap({
  container: 'map',
  style,
  center: [8, 46],
  zoom: 4,
  maxPitch: 0,
  attributionControl: false,
  canvasContextAttributes: { antialias: false, powerPreference: 'high-performance' },
});
type Image = { id: string; width: number; height: number; data: number[]; pixelRatio: number };
const { images = [] } = (style.metadata ?? {}) as { images?: Image[] };
map.once('style.load', () => {
  for (const { id, data, pixelRatio, ...size } of images) {
    map.addImage(id, { ...size, data: new Uint8Array(data) }, { pixelRatio });
  }
});
function showPeople(): void {
  for (let person = 0; person < countOfPeople; person++) {
    const element = Object.assign(document.createElement('div'), { textContent: `Member ${person}` });
    element.style.cssText = 'width: 24px; height: 24px; border-radius: 50%; background: #3b82f6; font-size: 10px';
    new Marker({ element }).setLngLat(placeOf(person)).addTo(map);
  }
}

Object.assign(globalThis, { _quarlMap: map, showPeople });
