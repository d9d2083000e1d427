/** Hands a point to a map app or page that plans the way there. */
import { translateText } from '../../core/i18n/translation';
import { services } from '../../core/services';
import { copyText } from '../../ui/copy-text';
import { type Choice, showChooser } from '../../ui/dialogs';
import { showToast } from '../../ui/toasts';

const longestLabel = 60; // characters

/** The addresses that open the way to a point, and "copy". */
function listChoices(lat: number, lng: number, label: string, isCopied: boolean): Choice<string>[] {
  const choices = [
    {
      label: translateText('Google Maps'),
      page: services.googleDirections,
      query: `api=1&destination=${lat}%2C${lng}`,
    },
    { label: translateText('Apple Maps'), page: services.appleDirections, query: `daddr=${lat}%2C${lng}` },
    { label: 'OpenStreetMap', page: services.openStreetMapDirections, query: `to=${lat}%2C${lng}` },
  ].flatMap(({ label, page, query }) => (page ? [{ label, icon: 'globe', value: `${page}?${query}` }] : []));
  const copyLabel = isCopied ? translateText('Copy coordinates (copied ✓)') : translateText('Copy coordinates');
  return [
    ...(/Android|iPhone|iPad|iPod/.test(navigator.userAgent) ? [appChoice(lat, lng, label)] : []),
    ...choices,
    { label: copyLabel, icon: 'duplicate', value: 'copy' },
  ];
}

function appChoice(lat: number, lng: number, label: string): Choice<string> {
  // Half a character, as a cut text can end with, has no place in an address.
  const name = encodeURIComponent(label.slice(0, longestLabel).replace(/\p{Surrogate}/gu, ''));
  return {
    label: translateText('Default map app'),
    icon: 'marker',
    value: `geo:${lat},${lng}?q=${lat},${lng}(${name})`,
  };
}

export async function openDirectionsTo(lat: unknown, lng: unknown, label = '', event?: Event): Promise<void> {
  event?.stopPropagation();
  const point = [Number(lat), Number(lng)] as const;
  if (!point.every(Number.isFinite)) return;
  const coordinates = point.map((degrees) => degrees.toFixed(6)).join(', ');
  const isCopied = await copyText(coordinates);
  const choice = await showChooser({
    title: translateText('Directions to point'),
    subtitle: isCopied ? `${coordinates}  ·  ${translateText('copied to clipboard')}` : coordinates,
    options: listChoices(...point, label || 'QUARLITH point', isCopied),
  });
  if (choice === 'copy') await copyAgain(coordinates);
  else if (choice) open(choice, '_blank', 'noopener');
}

/** Where the device refuses, the user can copy the text by hand. */
async function copyAgain(coordinates: string): Promise<void> {
  if (await copyText(coordinates)) showToast(translateText('Coordinates copied'));
  else showToast(coordinates, { type: 'warn', duration: 8000 });
}
