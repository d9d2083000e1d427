/** Puts the user's map sources on the map and takes them off. */
import { translateText } from '../../core/i18n/translation';
import { moduleState } from '../../core/module-state';
import { isProviderBusy, isUnreachable, longerPause } from '../../core/service-requests';
import { overlayLayers } from '../../map/basemaps/layer-catalogue';
import { isOverlayOnMap } from '../../map/overlays/active-overlays';
import { removeFromOverlayOrder, switchOverlay } from '../../map/overlays/overlay-switch';
import { wireLayerSync } from '../../map/overlays/sync-overlays';
import { qConfirm } from '../../ui/dialogs';
import { showToast, showToastIfSlow } from '../../ui/toasts';
import { failureReason, warnIfCut, warnIfOverlayStaysBlank } from '../service-failure';
import type { CustomSource } from './custom-source';
import { customSourceLayer, loadWfsSource } from './source-layers';
import { addSource, changeSource, customSources, deleteSource, findSource } from './source-store';

const state = moduleState(() => ({ retries: new Map<string, ReturnType<typeof setTimeout>>() }));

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

/** `pause` is the one after the failure before this attempt, of which the user knows. */
async function showSource(id: string, pause = 0): Promise<void> {
  clearTimeout(state.retries.get(id));
  const source = findSource(id);
  const key = overlayKey(id);
  if (!source?.visible || isOverlayOnMap(key)) return;
  const layer = source.kind === 'wfs' ? await loadFeatures(source, pause) : customSourceLayer(source);
  // Loading took its time: the source may be off or gone by now, or another load was faster.
  const current = findSource(id);
  if (!layer || !current?.visible || isOverlayOnMap(key)) return;
  layer._name = () => current.name;
  layer._keepState = ({ on, opacity }) =>
    void changeSource(id, {
      ...(on !== undefined && { visible: on }),
      ...(opacity !== undefined && { opacity: Math.round(opacity * 100) }),
    });
  wireLayerSync(layer);
  overlayLayers.set(key, layer);
  switchOverlay(key, true);
}

async function loadFeatures(source: Extract<CustomSource, { kind: 'wfs' }>, pause: number) {
  try {
    const { layer, received } = await showToastIfSlow(translateText('Loading WFS features…'), loadWfsSource(source));
    if (findSource(source.id)?.visible) warnIfCut(source.name, received);
    return layer;
  } catch (error) {
    if (!findSource(source.id)?.visible) return;
    const message = translateText('WFS error: {message}', { message: failureReason(error) });
    if (pause === 0) showToast(message, { type: 'warn' });
    // What is wrong with the source itself doesn't pass.
    if (isUnreachable(error) || isProviderBusy(error)) retryLater(source.id, longerPause(pause));
  }
}

function retryLater(id: string, pause: number): void {
  clearTimeout(state.retries.get(id));
  state.retries.set(id, setTimeout(showSource, pause, id, pause));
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
  document.getElementById('layersPanel')?.focus({ preventScroll: true }); // the button is gone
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
