/** What the user puts on the map: the records and their kinds. */
import type { LatLng } from '../../core/geo/lat-lng';

/** Made here an id is a number, from elsewhere it is text. Compare them with `isSameId`, and key tables by their text. */
export type ObjectId = number | string;

export type AssignmentDetails = Partial<Record<(typeof assignmentFieldKeys)[number], string | number>>;
export type ClueDetails = Partial<Record<(typeof clueFieldKeys)[number], string | number | null>>;

/**
 * One map item, written by `changeItems` alone. A changed list or block is a new one: what is stored is told by that.
 * Times are milliseconds since 1970, lengths metres, angles degrees.
 */
export type MapObject = Readonly<ItemFields> & {
  /** Being moved with the map, so that it isn't drawn at its place. */
  _moving?: boolean;
};

type ItemFields = {
  id: ObjectId;
  /** One of `objectKinds`, or any other text on items from elsewhere, which then aren't drawn. */
  type: string;
  name: string;
  desc?: string;
  color?: string | null;
  visible: boolean;
  sar?: Readonly<AssignmentDetails> | null;
  clue?: Readonly<ClueDetails> | null;
  pinIcon?: string | null;
  /** A factor. */
  iconSize?: number | null;
  createdAt: number;
  updatedAt: number;
  startedAt?: number | null;
  endedAt?: number | null;
  fillOpacity?: number | null;
  rings?: number | null;
  spacing?: number | null;
  bearing?: number | string | null;
  customRadii?: readonly number[] | null;
  thickness?: number | null;
  b1?: number | null;
  b2?: number | null;
  outer?: number | null;
  inner?: number | null;
  /** The radius of an item of the kind `circle`. */
  radius?: number | null;
  latlng?: Readonly<LatLng> | null;
  latlngs?: readonly LatLng[] | null;
  folderId?: ObjectId | null;
  takUid?: string | null;
  takType?: string | null;
  photo?: string | null;

  // Only while the page is open
  syncedAt?: number | null;
  bufferRadius?: number | null;
  length?: number | string | null;
  hidden?: boolean;
};

/** What an item is made of before it has an id. */
export type NewMapObject = Partial<MapObject> & Pick<MapObject, 'type'>;

export type MapFolder = { id: ObjectId; name: string; visible: boolean };

/** An operational period of a search, with its assignments. */
export type SearchPeriod = {
  id: ObjectId;
  name: string;
  color: string;
  thickness: number;
  opacity: number;
  visible: boolean;
};

export const assignmentFieldKeys = [
  'Status',
  'Priority',
  'Resource',
  'OpPeriod',
  'Assignment',
  'Notes',
  'Team',
  'Clue',
  'TeamSize',
  'AssignedTo',
  'AcknowledgedBy',
  'AcknowledgedAt',
  'Freq1',
  'Freq2',
  'Transport',
  'PrevEfforts',
  'PodTerrain',
  'PodVeg',
  'PodResp',
  'PreparedBy',
  'Time',
] as const;

export const clueFieldKeys = ['instructions', 'location', 'description', 'foundBy', 'time', 'assignmentId'] as const;

export const isSameId = (a: unknown, b: unknown): boolean => a != null && b != null && String(a) === String(b);
