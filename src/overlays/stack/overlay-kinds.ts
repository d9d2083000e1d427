/** How each kind of overlay gets on the map and off it. Those without a row here have their layer from the start. */
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { switchOverlay } from '../../map/overlays/overlay-switch';
import * as hooks from '../../map/picker/stack-hooks';
import { pageAction } from '../../ui/page-actions';
import { overlayTable } from '../overlay-table';
import { showArchiveOverlay, showBasemapOverlay } from './map-overlays';

type OverlayKind = {
  /** Fails when it can't be shown. */
  show(key: string): unknown;
  hide?(key: string): unknown;
};

const toggleCustomSource = pageAction<[id: string, isOn: boolean]>('toggleCustomSource');
const sourceId = (key: string): string => key.slice('custom:'.length);

/** By what stands before the colon of the key. */
const kinds = new Map<string, OverlayKind>([
  ['base', { show: showBasemapOverlay }],
  ['archive', { show: showArchiveOverlay }],
  [
    'custom',
    { show: (key) => toggleCustomSource(sourceId(key), true), hide: (key) => toggleCustomSource(sourceId(key), false) },
  ],
]);

function findKind(key: string): OverlayKind | undefined {
  const overlay = overlayTable.get(key);
  if (overlay?.kind !== 'computed') return kinds.get(key.split(':')[0]);
  return { show: () => overlay.toggle(true), hide: () => overlay.toggle(false) };
}

export async function showOverlay(key: string): Promise<void> {
  const kind = findKind(key);
  if (kind) await kind.show(key);
  else switchOverlay(key, true);
}

export function stackToggleOff(key: string): void {
  const hide = findKind(key)?.hide;
  if (hide) void hide(key);
  else if (isOverlayOnMap(key)) switchOverlay(key, false);
}

hooks.stackToggleOff.connect(stackToggleOff);
