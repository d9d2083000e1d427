/** Puts the user's map sources on the map and takes them off. */
import { translateText } from '../../core/i18n/translation';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { removeFromOverlayOrder, switchOverlay } from '../../map/overlays/overlay-switch';
import { wireLayerSync } from '../../map/overlays/sync-overlays';
import { qConfirm } from '../../ui/dialogs';
import { showToast } from '../../ui/toasts';
import { failureReason, warnIfOverlayStaysBlank } from '../service-failure';
import type { CustomSource } from './custom-source';
import { customSourceLayer, loadWfsSource } from './source-layers';
import { addSource, changeSource, customSources, deleteSource, findSource } from './source-store';

const overlayKey = (id: string): string => `custom:${id}`;

export async function toggleCustomSource(id: string, isOn: boolean): Promise<void> {
  if (findSource(id)) changeSource(id, { visible: isOn });
  if (!isOn) {
    takeOff(id);
    return;
  }
  await showSource(id);
  warnIfOverlayStaysBlank(overlayKey(id));
}

async function showSource(id: string): Promise<void> {
  const source = findSource(id);
  const key = overlayKey(id);
  if (!source || isOverlayOnMap(key)) return;
  const layer = source.kind === 'wfs' ? await loadFeatures(source) : customSourceLayer(source);
  // Loading took its time: the source may be off or gone by now, or another load was faster.
  const current = findSource(id);
  if (!layer || !current?.visible || isOverlayOnMap(key)) return;
  layer._name = current.name;
  layer._keepState = ({ on, opacity }) =>
    void changeSource(id, {
      ...(on !== undefined && { visible: on }),
      ...(opacity !== undefined && { opacity: Math.round(opacity * 100) }),
    });
  wireLayerSync(layer);
  overlayLayers.set(key, layer);
  switchOverlay(key, true);
}

async function loadFeatures(source: Extract<CustomSource, { kind: 'wfs' }>) {
  showToast(translateText('Loading WFS features…'));
  try {
    return await loadWfsSource(source);
  } catch (error) {
    const message = translateText('WFS error: {message}', { message: failureReason(error) });
    if (findSource(source.id)?.visible) showToast(message, { type: 'warn' });
  }
}

/** The next time its layer is made anew, and features are asked for again. */
function takeOff(id: string): void {
  const key = overlayKey(id);
  if (isOverlayOnMap(key)) switchOverlay(key, false);
  else removeFromOverlayOrder(key);
  overlayLayers.delete(key);
}

export async function removeCustomSource(id: string): Promise<void> {
  const isSure = await qConfirm(translateText('Remove this custom source?'), {
    title: translateText('Remove source'),
    okLabel: translateText('Remove'),
    danger: true,
  });
  if (!isSure || !deleteSource(id)) return;
  takeOff(id);
}

/** Saves a source and shows it at once. Returns false when it couldn't be saved. */
export function addAndShowSource(source: CustomSource): boolean {
  if (!addSource(source)) return false;
  void toggleCustomSource(source.id, true);
  showToast(translateText('Added: {name}', { name: source.name }));
  return true;
}

export function restoreCustomSources(): void {
  for (const { id, visible } of customSources()) if (visible) void showSource(id);
}
