/** The picker for any colour: a square of saturation and value, a bar of hues, and the numbers. */
import { moduleState } from '../../core/module-state';
import { type Hsv, hexToRgb, hsvToHex, type Rgb, rgbToHex, rgbToHsv } from './color-model';
import { control, element } from './form-elements';
import { changeItemStyle, itemStyle } from './item-style';

const channelIds = ['qsR', 'qsG', 'qsB'];

/** What the picker points at. A grey has no hue and black no saturation, so the colour alone doesn't tell. */
const state = moduleState(() => ({ hsv: [0, 1, 1] as Hsv }));

/** Adding the same listeners again changes nothing. */
export function wireColorPicker(): void {
  for (const [id, pick] of [
    ['qsSV', pickInSquare],
    ['qsHue', pickHue],
  ] as const) {
    element(id).addEventListener('pointerdown', pick);
    element(id).addEventListener('pointermove', pick);
  }
  control('qsHex').addEventListener('input', readHex);
  for (const id of channelIds) control(id).addEventListener('input', readChannels);
  // What can't be read as a colour goes when the field is left.
  for (const id of ['qsHex', ...channelIds]) control(id).addEventListener('blur', syncColorPicker);
}

/** Where a press or drag is in the area, from 0 to 1 each way; null while nothing is pressed. */
function followPointer(event: PointerEvent): [x: number, y: number] | null {
  const area = event.currentTarget as HTMLElement;
  if (event.type === 'pointerdown') area.setPointerCapture(event.pointerId);
  else if (!area.hasPointerCapture(event.pointerId)) return null;
  event.preventDefault();
  const { left, top, width, height } = area.getBoundingClientRect();
  const clamp = (share: number) => Math.min(Math.max(share, 0), 1);
  return [clamp((event.clientX - left) / width), clamp((event.clientY - top) / height)];
}

function pickInSquare(event: PointerEvent): void {
  const place = followPointer(event);
  if (place) pickHsv([state.hsv[0], place[0], 1 - place[1]]);
}

function pickHue(event: PointerEvent): void {
  const place = followPointer(event);
  if (place) pickHsv([place[0] * 360, state.hsv[1], state.hsv[2]]);
}

function pickHsv(hsv: Hsv): void {
  state.hsv = hsv;
  changeItemStyle({ color: hsvToHex(hsv) });
}

function readHex(): void {
  const [, digits] =
    control('qsHex')
      .value.trim()
      .match(/^#?([0-9a-f]{6})$/i) ?? [];
  if (digits) changeItemStyle({ color: `#${digits}` });
}

const readChannels = (): void =>
  changeItemStyle({ color: rgbToHex(channelIds.map((id) => Number.parseInt(control(id).value, 10) || 0) as Rgb) });

/** Shows the colour of the item. */
export function syncColorPicker(): void {
  const { color } = itemStyle();
  if (hsvToHex(state.hsv) !== color.toLowerCase()) {
    const [hue, saturation, value] = rgbToHsv(hexToRgb(color));
    state.hsv = [saturation > 0.001 ? hue : state.hsv[0], saturation, value];
  }
  const [hue, saturation, value] = state.hsv;
  drawSaturationValueSquare(hue);
  placeCursor('qsSVCur', saturation, 1 - value, color);
  placeCursor('qsHueCur', hue / 360, 0.5, hsvToHex([hue, 1, 1]));
  showNumber('qsHex', color.toUpperCase());
  for (const [index, channel] of hexToRgb(color).entries()) showNumber(channelIds[index], String(channel));
}

function drawSaturationValueSquare(hue: number): void {
  const canvas = element('qsSVCanvas') as HTMLCanvasElement;
  const context = canvas.getContext('2d');
  if (!context) return;
  const { width, height } = canvas;
  const paint = (fill: string | CanvasGradient) => {
    context.fillStyle = fill;
    context.fillRect(0, 0, width, height);
  };
  const fade = (toX: number, toY: number, from: string, to: string) => {
    const gradient = context.createLinearGradient(0, 0, toX, toY);
    gradient.addColorStop(0, from);
    gradient.addColorStop(1, to);
    return gradient;
  };
  paint(hsvToHex([hue, 1, 1]));
  paint(fade(width, 0, 'rgb(255 255 255)', 'rgb(255 255 255 / 0)'));
  paint(fade(0, height, 'rgb(0 0 0 / 0)', 'rgb(0 0 0)'));
}

function placeCursor(id: string, x: number, y: number, color: string): void {
  Object.assign(element(id).style, { left: `${x * 100}%`, top: `${y * 100}%`, background: color });
}

/** The field in which the user types isn't rewritten. */
function showNumber(id: string, text: string): void {
  const field = control(id);
  if (field !== document.activeElement) field.value = text;
}
