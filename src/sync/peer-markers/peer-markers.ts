/** The team on the map: where each member is, or was when last heard. */

import type { Marker } from 'maplibre-gl';
import { translateText } from '../../core/i18n/translation';
import { unknownName } from '../../core/i18n/unknown-name';
import { moduleState } from '../../core/module-state';
import { oncePerFrame } from '../../core/timing';
import { currentMap } from '../../map/map-view';
import { createThrottle } from '../../map/readouts/throttle';
import { html } from '../../ui/markup';
import { teamEvents } from '../links/team-events';
import { normalizeSyncColor } from '../session/identity';
import { isPositionCurrent, listSyncPeers, type SyncPeer } from '../session/peers';
import {
  addHtmlMarker,
  frozenMarkerHtml,
  moveHtmlMarker,
  peerNameLabel,
  removeHtmlMarker,
  scaleHtmlMarkers,
  updateHtmlMarker,
} from './html-marker';
import { lastSeenText } from './last-seen';
import { peerBallSvg, relativeHeading } from './peer-ball';

/** In ms. People report every few seconds. */
const drawInterval = 500;

/**
 * By peer id: the marker and the very object it was last drawn from. drawPeers compares that
 * object to find changes, and a turn of the map draws from it again.
 */
const state = moduleState(() => ({ drawn: new Map<string, { peer: SyncPeer; marker: Marker }>() }));

/**
 * 0 too while there is no map.
 */
const mapBearing = (): number => currentMap()?.getBearing() || 0;

/**
 * The bearing is passed in, so that a redraw of many markers reads it once. Someone whose position
 * is no longer current gets the frozen form with the time.
 */
export function peerMarkerHtml(peer: SyncPeer, bearing: number) {
  const { color, heading, name, ts } = peer;
  const rotation = heading === undefined ? null : relativeHeading(heading, bearing);
  const ball = peerBallSvg(normalizeSyncColor(color), rotation, 24);
  const content = isPositionCurrent(peer)
    ? [ball, peerNameLabel(name)]
    : frozenMarkerHtml(ball, name, lastSeenText(ts));
  return html`<div class="peer-box">${content}</div>`;
}

/**
 * Empty parts drop out before the join, so someone current has `Ana · Member` with no separator at
 * the end.
 */
export const peerTooltip = (peer: SyncPeer): string => {
  const seen = isPositionCurrent(peer) ? '' : lastSeenText(peer.ts);
  return [peer.name || unknownName(), translateText(peer.role ?? 'Member'), seen].filter(Boolean).join(' · ');
};

/** From 0.6 on a map of a whole country to 1 where single valleys are seen. */
export const peerMarkerScale = (zoom: number): number =>
  Number.isFinite(zoom) ? 0.6 + (Math.min(Math.max(zoom, 4), 10) - 4) / 15 : 1;

/**
 * Brings the markers in line with the list of peers. Peers are compared by identity, so a change
 * shows only when the list holds a new object for that person; one altered in place would keep its
 * old marker.
 */
function drawPeers(): void {
  const peers = new Map(listSyncPeers().map((peer) => [peer.peerId, peer]));
  for (const [id, { marker }] of state.drawn) {
    if (peers.has(id)) continue;
    removeHtmlMarker(marker);
    // A Map may lose the entry at hand while it is iterated, without others being skipped.
    state.drawn.delete(id);
  }
  for (const peer of peers.values()) if (state.drawn.get(peer.peerId)?.peer !== peer) drawPeer(peer);
}

function drawPeer(peer: SyncPeer): void {
  const { peerId, lat, lng } = peer;
  // Without a place there is nothing to draw. A marker from an earlier report stays where it was.
  if (lat === undefined || lng === undefined) return;
  const content = peerMarkerHtml(peer, mapBearing());
  const known = state.drawn.get(peerId);
  const marker = known?.marker ?? addHtmlMarker(lat, lng, content, peerTooltip(peer));
  // Nothing is recorded when no marker came about, so the next drawPeers tries again.
  if (!marker) return;
  state.drawn.set(peerId, { peer, marker });
  // A new marker already has its place, content and tooltip.
  if (!known) return;
  // `known` is still the former entry, since the line above put a new object into the map instead
  // of changing it.
  if (known.peer.lat !== lat || known.peer.lng !== lng) moveHtmlMarker(marker, lat, lng);
  updateHtmlMarker(marker, content, peerTooltip(peer));
}

const rescaleMarkers = (): void => scaleHtmlMarkers('--ql-peer-scale', peerMarkerScale);

/** The ticks show the true heading on a turned map. */
function redrawHeadingMarkers(): void {
  const bearing = mapBearing();
  for (const { peer, marker } of state.drawn.values()) {
    // Without a heading there is no tick to turn. The tooltip doesn't depend on the bearing and is
    // left out.
    if (peer.heading !== undefined) updateHtmlMarker(marker, peerMarkerHtml(peer, bearing));
  }
}

/**
 * Needs the current map to exist already, or zoom and rotation go unheard.
 */
export function showPeersOnMap(): void {
  // Each change has the browser paint the page anew, so those of a large team are drawn together.
  const { request: drawSoon } = createThrottle(oncePerFrame(drawPeers), drawInterval);
  teamEvents.peers.add(drawSoon);
  currentMap()?.on('zoom', rescaleMarkers);
  currentMap()?.on('rotate', oncePerFrame(redrawHeadingMarkers));
  // The listeners hear only later changes, so the present zoom and the peers already known are
  // dealt with here.
  rescaleMarkers();
  drawSoon();
}
