/** Distances as text, and the even steps of scales and range rings. */
import { formatNumber } from '../i18n/locale-formatting';
import { settings } from '../settings/settings';

const metresPerFoot = 0.3048;
const metresPerMile = 1609.344;

/** In the user's distance unit. */
export function formatDistance(metres: number): string {
  if (settings.distUnit === 'metric') {
    return metres >= 1000 ? `${(metres / 1000).toFixed(2)} km` : `${Math.round(metres)} m`;
  }
  const miles = metres * 0.000621371;
  return miles >= 0.1 ? `${miles.toFixed(2)} mi` : `${Math.round(metres * 3.28084)} ft`;
}

/** The label of a scale step. */
export function formatScaleDistance(metres: number, metric: boolean): string {
  const short = (value: number): string => formatNumber(value, { maximumFractionDigits: 1 });
  if (metric) return metres >= 1000 ? `${short(metres / 1000)} km` : `${formatNumber(Math.round(metres))} m`;
  // A step just short of a mile is one mile, not 5,280 ft.
  if (metres >= 0.999 * metresPerMile) return `${short(metres / metresPerMile)} mi`;
  return `${formatNumber(Math.round(metres / metresPerFoot))} ft`;
}

/** The largest even step (1, 2, 2.5 or 5 times a power of ten in the display unit) that doesn't exceed the distance. */
export function niceDistanceStep(metres: number, metric: boolean): number {
  if (!(metres > 0)) return 0;
  const [small, large] = metric ? [1, 1000] : [metresPerFoot, metresPerMile];
  const unit = metres >= large ? large : small;
  // The tolerance keeps an exact step, such as 304.8 m for 1000 ft, from falling to the one below.
  const count = (metres / unit) * (1 + 1e-9);
  const power = 10 ** Math.floor(Math.log10(count));
  const factor = [5, 2.5, 2].find((step) => step * power <= count) ?? 1;
  return factor * power * unit;
}

/** An even step of at most 30 % of a span on the screen; 0 when the span is unknown. */
export function niceStepForSpan(metresPerPixel: number, pixels: number, metric: boolean): number {
  if (!(metresPerPixel > 0 && pixels > 0)) return 0;
  return niceDistanceStep(0.3 * metresPerPixel * pixels, metric);
}
