/**
 * The images of point items. The map asks for those it lacks; each is drawn or loaded once, and kept, since a new style
 * drops the map's images.
 */

import { moduleState } from '../../core/module-state';
import { writeLocalText } from '../../core/storage/local-text';
import { wait } from '../../core/timing';
import * as hooks from '../../map/map-hooks';
import { currentMap } from '../../map/map-view';
import { defaultObjectColor } from '../store/item-colors';
import { isPointKind } from '../store/object-kinds';
import { mapObjects } from '../store/object-store';
import { drawnColor } from './item-features';
import { drawFallbackPin, drawPhotoPin, drawPinPicture, drawPointSymbol, pinPixelRatio } from './pin-drawing';
import { isPointSymbol, itemPhotoPin, photoOfPin, pinImageId } from './pin-names';

const pinSets = new Map([
  ['color', '/icons/pins'],
  ['hv', '/icons/pins-hv'], // high visibility
]);

/** How long the items of a map tile wait for a picture before they are drawn without it. */
const longestWait = 500;

const state = moduleState(() => ({
  pinSet: undefined as string | undefined,
  images: new Map<string, ImageData>(),
  loading: new Map<string, Promise<void>>(),
}));

/** The folder of the pin set, which is chosen in the page's address: `?pins=color`. */
function pinFolder(): string {
  if (state.pinSet === undefined) {
    writeLocalText('quarl-pin-set', null); // an earlier version kept the choice there
    const wanted = new URLSearchParams(location.search).get('pins') ?? '';
    state.pinSet = pinSets.get(wanted) ?? pinSets.get('hv') ?? '';
  }
  return state.pinSet;
}

export const isHighVisibilityPinSet = (): boolean => pinFolder() === pinSets.get('hv');

export const pinSvgUrl = (pin: string): string => `${pinFolder()}/${pin}.svg`;

/** Draws or loads an image, unless it is there, and makes it known to the map. */
async function loadPinImage(map: hooks.MapWithImages, id: string): Promise<void> {
  if (!state.images.has(id)) {
    const loading = state.loading.get(id) ?? load(id);
    state.loading.set(id, loading);
    await loading;
  }
  const image = state.images.get(id);
  if (image) registerPinImage(map, id, image);
}

async function load(id: string): Promise<void> {
  try {
    const image = await (id.startsWith('pin-photo-') ? makePhotoPin(id) : makePin(id));
    state.images.set(id, image);
  } catch (error) {
    console.warn('[pins] draw', id, error);
  } finally {
    state.loading.delete(id);
  }
}

function registerPinImage(map: hooks.MapWithImages, id: string, image: ImageData): void {
  try {
    if (!map.hasImage(id)) map.addImage(id, image, { pixelRatio: pinPixelRatio });
  } catch (error) {
    console.warn('[pins] addImage', id, error);
  }
}

async function makePin(id: string): Promise<ImageData> {
  const name = id.slice('pin-'.length).replace(/[^\w-]/g, '') || 'waypoint';
  const [, symbol, digits] = name.match(/^(.+)_c_([0-9a-f]{6})$/) ?? [];
  if (symbol && isPointSymbol(symbol)) return drawPointSymbol(symbol, `#${digits}`);
  try {
    return drawPinPicture(await decodeImage(pinSvgUrl(name)));
  } catch (error) {
    console.warn('[pins] missing pin SVG', name, error);
    return drawFallbackPin();
  }
}

async function makePhotoPin(id: string): Promise<ImageData> {
  const color = id.match(/-([0-9a-f]{6})$/)?.[1];
  try {
    return drawPhotoPin(await decodeImage(photoOfPin(id) ?? ''), color ? `#${color}` : defaultObjectColor);
  } catch (error) {
    console.warn('[pins] photo pin', error);
    return drawFallbackPin();
  }
}

async function decodeImage(address: string): Promise<HTMLImageElement> {
  const image = new Image();
  image.src = address;
  await image.decode();
  return image;
}

/** A picture that comes later than the map waits is drawn when it is there. */
export function installMissingImageResolver(map: hooks.MapWithImages): void {
  map.setMissingStyleImageResolver(async (id) => {
    if (id.startsWith('pin-')) await Promise.race([loadPinImage(map, id), wait(longestWait)]);
    else if (id.startsWith('ql-')) await hooks.registerPoiIcon(id, map);
  });
}

/** Gives a new style the images of the items before it asks for them. */
export function ensurePinImages(): void {
  const map = currentMap();
  if (!map) return;
  const ids = new Set(['marker', 'clue', 'waypoint'].map((type) => pinImageId(type)));
  for (const item of mapObjects()) {
    if (!isPointKind(item.type)) continue;
    const color = drawnColor(item);
    ids.add(pinImageId(item.type, item.pinIcon, color));
    const photoPin = itemPhotoPin(item, color);
    if (photoPin) ids.add(photoPin);
  }
  for (const id of ids) if (!map.hasImage(id)) void loadPinImage(map, id);
}

hooks.ensurePinImages.connect(ensurePinImages);
hooks.installMissingImageResolver.connect(installMissingImageResolver);
