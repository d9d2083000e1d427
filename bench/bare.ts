/** The page that the app is measured against: the same style on the same tiles, with the renderer and nothing else. */
import { Map as RendererMap, setWorkerUrl } from 'maplibre-gl';
import workerUrl from 'maplibre-gl/dist/maplibre-gl-worker.mjs?worker&url';
import 'maplibre-gl/dist/maplibre-gl.css';
import { services } from '../src/core/services';
import './camera-path';

setWorkerUrl(workerUrl);
const style = await (await fetch('/styles/versatiles-eclipse.json')).json();
style.sources['versatiles-shortbread'].tiles = [services.shortbreadTiles];
style.glyphs = location.origin + style.glyphs;
for (const sprite of style.sprite) sprite.url = location.origin + sprite.url;

Object.assign(globalThis, {
  _quarlMap: new RendererMap({
    container: 'map',
    style,
    center: [8, 46],
    zoom: 4,
    maxPitch: 0,
    attributionControl: false,
    canvasContextAttributes: { antialias: false, powerPreference: 'high-performance' },
  }),
});
