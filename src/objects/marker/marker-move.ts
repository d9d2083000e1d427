/** Moves an item by moving the map under it: its pin stays at the middle until the user is done. */

import { destinationPoint, haversineDistance, initialBearing } from '../../core/geo/great-circle';
import type { LatLng } from '../../core/geo/lat-lng';
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { oncePerFrame } from '../../core/timing';
import { wrapPoint } from '../../map/input/map-click';
import * as hooks from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { draw, html } from '../../ui/markup';
import { pageAction } from '../../ui/page-actions';
import { showToast } from '../../ui/toasts';
import { clearMarkerPreview, showMarkerPreview, updateMarkerPreview } from '../layers/marker-preview';
import { pinIconOf } from '../layers/pin-names';
import { endMarkerMove } from '../store/item-hooks';
import { changeItems, type ItemChanges } from '../store/local-changes';
import type { MapObject } from '../store/map-object';
import { announceChange, findObject, onObjectsChange } from '../store/object-store';
import './marker-move.css';
import { kindOf } from '../store/object-kinds';

const state = moduleState(() => ({ item: null as MapObject | null }));

export const isMovingMarker = (): boolean => state.item !== null;

const mapCentre = (): LatLng | null => {
  const centre = currentMap()?.getCenter();
  return centre ? wrapPoint(centre) : null;
};

const closeMarkerDetail = pageAction('closeMarkerDetail');

export function startMarkerMove(item: MapObject): void {
  finishMarkerMove(false);
  void closeMarkerDetail();
  // From its own place: it must not jump to wherever the map happens to be.
  if (item.latlng) currentMap()?.setView(item.latlng);
  const latlng = mapCentre();
  if (!latlng) return;
  state.item = item;
  item._moving = true;
  announceChange('now');
  showMarkerPreview({
    latlng,
    type: item.type,
    color: item.color || kindOf(item.type).color,
    pinIcon: pinIconOf(item.type, item.pinIcon),
    iconSize: item.iconSize || 1,
  });
  currentMap()?.on('move', followMap);
  onObjectsChange(checkAtNextFrame);
  showMoveBar(item);
}

function followMap(): void {
  const latlng = mapCentre();
  if (latlng) updateMarkerPreview({ latlng });
}

/** While the store takes in many changes, an item can be missing for a moment. */
const checkAtNextFrame = oncePerFrame(endWhenDeleted);

function endWhenDeleted(): void {
  const { item } = state;
  if (!item || findObject(item.id)) return;
  finishMarkerMove(false);
  const name = item.name || translateText('marker');
  showToast(translateText('"{name}" has been deleted, so it can’t be moved.', { name }), { type: 'warn' });
}

/** Puts the item at the middle of the map, or leaves it where it was. */
export function finishMarkerMove(commit: boolean): void {
  const moved = state.item;
  if (!moved) return;
  state.item = null;
  currentMap()?.off('move', followMap);
  clearMarkerPreview();
  document.getElementById('markerMoveBar')?.remove();
  // Someone else's change may have put another record in its place.
  const item = findObject(moved.id);
  for (const record of [moved, item]) delete record?._moving;
  const centre = mapCentre();
  if (!commit || !item || !centre) {
    announceChange('now');
    return;
  }
  changeItems([item], moveTo(centre));
  showToast(translateText('Marker moved'));
}

/** A bearing line has its points besides its position: it keeps its direction and length. */
const moveTo =
  (latlng: LatLng) =>
  ({ latlng: from, latlngs }: MapObject): ItemChanges => {
    if (!from || !latlngs) return { latlng };
    const moved = latlngs.map((point) =>
      destinationPoint(latlng, initialBearing(from, point), haversineDistance(from, point)),
    );
    return { latlng, latlngs: moved };
  };

function showMoveBar(item: MapObject): void {
  const bar = document.createElement('div');
  bar.id = 'markerMoveBar';
  const name = item.name || translateText('marker');
  draw(
    bar,
    html`
      <span id="mmbLabel" role="status">${translateText('Move "{name}" — pan map', { name })}</span>
      <button type="button" class="ui-btn" @click=${() => finishMarkerMove(false)}>${translateText('Cancel')}</button>
      <button type="button" class="ui-btn primary" @click=${() => finishMarkerMove(true)}>${translateText('Done')}</button>
    `,
  );
  document.body.append(bar);
}

hooks.isMovingMarker.connect(isMovingMarker);
endMarkerMove.connect(() => finishMarkerMove(false));
