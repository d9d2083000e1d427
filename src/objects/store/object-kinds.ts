/** What is known of each kind of map item: its names and icons, how it is drawn, and what new ones start with. */
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { settings } from '../../core/settings/settings';
import { areaColor, clueColor, defaultObjectColor, highlightColor, highlightFillOpacity } from './item-colors';
import type { MapObject } from './map-object';

type ObjectKind = {
  label: string;
  /** In choosers. */
  icon: string;
  /** In the list of map items; otherwise the same as in choosers. */
  listIcon?: string;
  /** The folder that new ones are filed in. Folder names are stored, and so are the same in every language. */
  folder: string;
  /** A `line` and an `area` go through their points, all others are drawn around their position. */
  shape?: 'point' | 'line' | 'area' | 'circle' | 'rings' | 'sector';
  /** Of items without a colour of their own. */
  color: string;
  fillOpacity: number;
  /** What those that the user draws are given; otherwise the colour chosen in the settings. */
  newLook?: { color: string; fillOpacity?: number };
  /** The pin of items without one of their own. Only kinds that have one let the user choose another. */
  pin?: string;
  /** Something to travel along. */
  isPath?: boolean;
  isDashed?: boolean;
};

/** An item of any other kind, which can only come from elsewhere and isn't drawn. */
const unknownKind: ObjectKind = {
  label: markForTranslation('Object'),
  icon: 'marker',
  folder: 'Lines & Polygons',
  color: defaultObjectColor,
  fillOpacity: 0.25,
};

const point = { ...unknownKind, shape: 'point' } as const;
const line = { ...unknownKind, shape: 'line' } as const;
const area = { ...unknownKind, shape: 'area', color: areaColor } as const;

export const objectKinds = new Map<string, ObjectKind>(
  Object.entries({
    marker: {
      ...point,
      label: markForTranslation('Marker'),
      folder: 'Markers',
      newLook: { color: defaultObjectColor },
      pin: 'pt_dot',
    },
    waypoint: { ...point, label: markForTranslation('Waypoint') },
    clue: {
      ...point,
      label: markForTranslation('Clue'),
      icon: 'clue',
      folder: 'Clues',
      color: clueColor,
      newLook: { color: clueColor },
      pin: 'alert',
    },
    line: { ...line, label: markForTranslation('Line'), icon: 'line', isPath: true },
    polygon: { ...area, label: markForTranslation('Area'), icon: 'polygon' },
    route: { ...line, label: markForTranslation('Route'), icon: 'tb_route', listIcon: 'marker' },
    track: { ...line, label: markForTranslation('Track'), icon: 'track', folder: 'Tracks', isPath: true },
    bearing: {
      ...line,
      label: markForTranslation('Bearing line'),
      icon: 'bearing',
      newLook: { color: highlightColor },
      isDashed: true,
    },
    circle: {
      ...area,
      label: markForTranslation('Circle'),
      icon: 'tb_circle',
      listIcon: 'marker',
      shape: 'circle',
    },
    sector: {
      ...area,
      label: markForTranslation('Sector'),
      icon: 'tb_sector',
      shape: 'sector',
      fillOpacity: 0.2,
      newLook: { color: areaColor },
    },
    highlight: {
      ...area,
      label: markForTranslation('Highlight'),
      icon: 'highlight',
      folder: 'Highlights',
      color: highlightColor,
      fillOpacity: highlightFillOpacity,
      newLook: { color: highlightColor, fillOpacity: highlightFillOpacity },
    },
    buffer: { ...area, label: markForTranslation('Buffer'), icon: 'buffer' },
    range: { ...unknownKind, listIcon: 'range', shape: 'rings', fillOpacity: 0.05, newLook: { color: areaColor } },
    'assignment-line': {
      ...line,
      label: markForTranslation('Assignment (line)'),
      icon: 'assignment',
      listIcon: 'assignment-line',
      folder: 'Assignments',
      isPath: true,
    },
    'assignment-area': {
      ...area,
      label: markForTranslation('Assignment (area)'),
      icon: 'assignment',
      listIcon: 'assignment-area',
      folder: 'Assignments',
    },
  } satisfies Record<string, ObjectKind>),
);

export const kindOf = (type: string): ObjectKind => objectKinds.get(type) ?? unknownKind;

export const isPointKind = (type: string): boolean => kindOf(type).shape === 'point';
export const isAssignmentKind = (type: string): boolean => type.startsWith('assignment');

export function listIconOf(type: string): string {
  const { icon, listIcon = icon } = kindOf(type);
  return listIcon;
}

/** For an item that the user draws. */
export const newItemLook = (type: string): { color: string; fillOpacity?: number } =>
  kindOf(type).newLook ?? { color: settings.defaultColor || defaultObjectColor };

/** "Assignment area" for `assignment-area`, in English on every device: default names begin with it. */
export const kindTitle = (type: string): string => {
  const words = type.replace('-', ' ');
  return words.charAt(0).toUpperCase() + words.slice(1);
};

/** The item's row where the user chooses among several. */
export function objectPickerEntry({ id, name, type }: MapObject): { label: string; icon: string; value: string } {
  const { label, icon } = kindOf(type);
  return { label: [name?.trim(), translateText(label)].filter(Boolean).join(' · '), icon, value: String(id) };
}
