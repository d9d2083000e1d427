/** A small card at a point of the map. A click beside it closes it. */
import { Popup, type Map as RendererMap } from 'maplibre-gl';
import type { LatLng } from '../../core/geo/lat-lng';
import { draw, type TemplateResult } from '../../ui/markup';
import { currentMap } from '../map-view';
import './map-popup.css';

/** Null without a map. */
export function openMapPopup(point: LatLng, content: TemplateResult): Popup | null {
  const map = currentMap();
  if (!map) return null;
  const element = document.createElement('div');
  draw(element, content);
  const popup = new Popup({ maxWidth: '330px', focusAfterOpen: false });
  return popup
    .setLngLat(point)
    .setDOMContent(element)
    .addTo(map as unknown as RendererMap);
}
