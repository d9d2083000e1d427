/** Marks of people on the map, made of HTML: a ball with a name below it. */

import { Marker, type Map as RendererMap } from 'maplibre-gl';
import { unknownName } from '../../core/i18n/unknown-name';
import { openMapPopup } from '../../map/drawing/map-popup';
import { currentMap } from '../../map/map-view';
import { draw, html, type TemplateResult } from '../../ui/markup';
import './peer-markers.css';

/** Null without a map. A press shows the tooltip, unless something else opens. */
export function addHtmlMarker(
  lat: number,
  lng: number,
  content: TemplateResult,
  tooltip: string,
  open?: () => void,
): Marker | null {
  const map = currentMap();
  if (!map) return null;
  const element = Object.assign(document.createElement('div'), { className: 'peer-marker' });
  const marker = new Marker({ element }).setLngLat([lng, lat]);
  // A tap is for the person, not for the map below. A drag goes on to the map.
  element.addEventListener('click', (event) => {
    event.stopPropagation();
    if (open) open();
    else openMapPopup(marker.getLngLat(), html`<p class="peer-card">${element.title}</p>`);
  });
  element.addEventListener('dblclick', (event) => event.stopPropagation());
  updateHtmlMarker(marker, content, tooltip);
  return marker.addTo(map as unknown as RendererMap);
}

export function updateHtmlMarker(marker: Marker, content?: TemplateResult, tooltip?: string): void {
  if (content) draw(marker.getElement(), content);
  if (tooltip !== undefined) marker.getElement().title = tooltip;
}

export const peerNameLabel = (name?: string, seen = '') => html`
  <span class="peer-name">${name || unknownName()}${seen && html`<br />${seen}`}</span>`;

/** For someone who isn't heard any more: grey, with the time. */
export const frozenMarkerHtml = (ball: TemplateResult, name?: string, seen?: string) => html`
  <span class="peer-frozen">${ball}</span>${peerNameLabel(name, seen)}`;
