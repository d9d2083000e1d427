/** What each kind of map item is called, its icon in choosers and the folder that new ones are filed in. */
import { markForTranslation, translateText } from '../../core/i18n/translation';
import type { MapObject } from './map-object';

type ObjectKind = { label: string; icon: string; folder: string };

const linesFolder = 'Lines & Polygons';

const kind = (label: string, icon: string, folder = linesFolder): ObjectKind => ({ label, icon, folder });

/** An item of any other kind, which can only come from elsewhere. */
const unknownKind = kind(markForTranslation('Object'), 'marker');

export const objectKinds = new Map<string, ObjectKind>([
  ['marker', kind(markForTranslation('Marker'), 'marker', 'Markers')],
  ['waypoint', kind(markForTranslation('Waypoint'), 'marker')],
  ['clue', kind(markForTranslation('Clue'), 'clue', 'Clues')],
  ['line', kind(markForTranslation('Line'), 'line')],
  ['polygon', kind(markForTranslation('Area'), 'polygon')],
  ['route', kind(markForTranslation('Route'), 'tb_route')],
  ['track', kind(markForTranslation('Track'), 'track', 'Tracks')],
  ['bearing', kind(markForTranslation('Bearing line'), 'bearing')],
  ['circle', kind(markForTranslation('Circle'), 'tb_circle')],
  ['sector', kind(markForTranslation('Sector'), 'tb_sector')],
  ['highlight', kind(markForTranslation('Highlight'), 'highlight', 'Highlights')],
  ['buffer', kind(markForTranslation('Buffer'), 'buffer')],
  ['range', unknownKind],
  ['assignment-line', kind(markForTranslation('Assignment (line)'), 'assignment', 'Assignments')],
  ['assignment-area', kind(markForTranslation('Assignment (area)'), 'assignment', 'Assignments')],
]);

const kindOf = (type: string): ObjectKind => objectKinds.get(type) ?? unknownKind;

/** Folder names are stored, and so are the same in every language. */
export const defaultFolderName = (type: string): string => kindOf(type).folder;

/** The item's row where the user chooses among several. */
export function objectPickerEntry({ id, name, type }: MapObject): { label: string; icon: string; value: string } {
  const { label, icon } = kindOf(type);
  return { label: [name?.trim(), translateText(label)].filter(Boolean).join(' · '), icon, value: String(id) };
}
