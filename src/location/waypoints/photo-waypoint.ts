/** A marker that carries a picture, taken now or chosen from those on the device. */
import { encodeBase64 } from '../../core/base64';
import { attempt } from '../../core/error-log';
import type { LatLng } from '../../core/geo/lat-lng';
import { formatDate } from '../../core/i18n/locale-formatting';
import { translateText } from '../../core/i18n/translation';
import { currentMap } from '../../map/map-view';
import { closeAddMenu } from '../../objects/drawing/tools-sheet';
import { openObjectEditor } from '../../objects/editor/edit-dialog';
import { newItemLook } from '../../objects/store/object-kinds';
import { isPhotoDataUrl } from '../../objects/store/photo';
import { showToast } from '../../ui/toasts';

/** Of the longer side, in pixels: photos travel to the team inside their markers. */
const longestSide = 1600;
const jpegQuality = 0.82;

export function startPhotoWaypoint(point?: LatLng): void {
  closeAddMenu();
  const input = Object.assign(document.createElement('input'), { type: 'file', accept: 'image/*', hidden: true });
  input.setAttribute('capture', 'environment'); // the rear camera
  input.addEventListener('cancel', () => input.remove());
  input.addEventListener('change', () => {
    const [file] = input.files ?? [];
    input.remove();
    if (file) void attempt('photo-waypoint', () => addPhotoMarker(file, point));
  });
  document.body.append(input); // some browsers open the picker only for what is in the page
  input.click();
}

async function addPhotoMarker(file: File, point?: LatLng): Promise<void> {
  const photo = await downscalePhoto(file).catch(() => null);
  if (!isPhotoDataUrl(photo)) {
    showToast(translateText('That file is not an image this app can display.'), { type: 'error' });
    return;
  }
  const isPoint = Number.isFinite(point?.lat) && Number.isFinite(point?.lng);
  const latlng = isPoint ? point : currentMap()?.getCenter();
  const name = `Photo ${formatDate(Date.now(), { timeStyle: 'short' })}`;
  openObjectEditor({ type: 'marker', latlng, pinIcon: 'photo_pin', name, desc: '', photo, ...newItemLook('marker') });
}

/** As a data URL. A picture that this browser can't decode is kept as it is: another device may show it. */
export async function downscalePhoto(file: Blob): Promise<string> {
  try {
    return await redrawPhoto(file);
  } catch {
    return `data:${file.type};base64,${await encodeBase64(new Uint8Array(await file.arrayBuffer()))}`;
  }
}

async function redrawPhoto(file: Blob): Promise<string> {
  const image = await createImageBitmap(file, { imageOrientation: 'from-image' });
  const scale = Math.min(1, longestSide / Math.max(image.width, image.height));
  const canvas = document.createElement('canvas');
  canvas.width = Math.max(1, Math.round(image.width * scale));
  canvas.height = Math.max(1, Math.round(image.height * scale));
  const context = canvas.getContext('2d');
  if (!context) throw new Error('no canvas to draw on');
  context.fillStyle = '#ffffff'; // JPEG would make transparent areas black
  context.fillRect(0, 0, canvas.width, canvas.height);
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  image.close();
  return canvas.toDataURL('image/jpeg', jpegQuality);
}
