/**
 * What CoT events say. `CotEvent` is an event as it was read, in XML or protobuf; `CotRecord` is what the links hand on.
 * Bridges and relays send records as JSON too, so their fields keep these names.
 */
/** Times are milliseconds since 1970, and 0 where there is none; so are numbers that an event lacks. */
export type CotEvent = {
  type: string;
  uid: string;
  how: string;
  sendTimeMs: number;
  startTimeMs: number;
  staleTimeMs: number;
  /** The stale time as it was written. */
  staleIso: string;
  lat: number;
  lon: number;
  hae: number;
  ce: number;
  le: number;
  callsign: string;
  groupName: string;
  groupRole: string;
  /** What is in the detail, as XML. */
  xmlDetail: string;
  detailParsed: CotDetail;
  // Of events in protobuf alone
  endpoint?: string;
  takvPlatform?: string;
  course?: number | null;
};

export type CotDetail = {
  remarks: string;
  colorArgb: string | null;
  callsign: string;
  endpoint: string;
  takvPlatform: string;
  /** Degrees from 0 to below 360. */
  course: number | null;
  sord: SordBlock | null;
  shape: CotShape;
  chat: { sender: string; room: string; id: string; senderUid: string } | null;
};

export type CotPoint = { lat: number; lon: number };

/** The geometry and the look of a drawing. Colours are numbers with alpha, as text. */
export type CotShape = {
  points: CotPoint[];
  stroke: string | null;
  fill: string | null;
  weight: number | null;
  radius: number | null;
  archived: boolean;
  /** What a deletion is about. */
  deleteTarget: string;
};

/** The report of an outside detector. */
export type SordBlock = {
  schema: number;
  scores: Record<'thermal' | 'reid' | 'composite', number | null>;
  thresholds: { autoalert: number | null; review: number | null } | null;
  source: { sensor: string; mode: string; altitudeAglM: number | null } | null;
  mission: { id: string; op: string } | null;
  tier: string | null;
  media: { type: string; url: string; bytes: number | null } | null;
};

/** Anything with a position: a device, a marker, a drawing, a hit of a detector. */
export type CotDetection = {
  type: 'cot_detection';
  uid: string;
  lat: number;
  lon: number;
  hae?: number;
  callsign?: string;
  remarks?: string;
  /** From 0 to 1, as the next two. */
  score?: number | null;
  thermal_score?: number | null;
  rgb_score?: number | null;
  thresholds?: SordBlock['thresholds'];
  tier?: string | null;
  source?: SordBlock['source'];
  mission?: SordBlock['mission'];
  media?: SordBlock['media'];
  /** Where the scores are from. */
  via?: 'sord' | 'remarks';
  color?: string | null;
  affiliation?: Affiliation;
  takv_platform?: string;
  course?: number | null;
  endpoint?: string;
  shape?: CotShape | null;
  sord?: SordBlock | null;
  ts?: number;
  cot_type?: string;
  cot_time?: string;
  stale?: string;
  how?: string;
};

export type CotChat = {
  type: 'cot_chat';
  uid: string;
  from: string;
  room: string;
  chat_id: string;
  sender_uid: string;
  text: string;
  ts: number;
};

export type CotDelete = { type: 'cot_delete'; uid: string; ts: number };

export type CotControl = {
  type: 'cot_control';
  minProtoVersion: number;
  maxProtoVersion: number;
  contactUid: string;
  ts: number;
};

export type CotRecord = CotDetection | CotChat | CotDelete | CotControl;

export const allChatRooms = 'All Chat Rooms';

type Affiliation = 'friend' | 'hostile' | 'neutral' | 'unknown';

const affiliations: Record<string, Affiliation> = { f: 'friend', h: 'hostile', n: 'neutral' };

export function cotAffiliation(type: string): Affiliation {
  const [atom, letter] = type.split('-');
  return (atom === 'a' && Object.hasOwn(affiliations, letter ?? '') && affiliations[letter]) || 'unknown';
}

/** Detectors write their name in several ways, and one hit must not become two. */
export const normalizeSordUid = (uid: string): string => uid.replace(/^sord(?=[-.])/i, 'soRD');

/** Somebody calls for help, again and again until they end it with an event of the type `emergencyEnd`. */
export const isEmergencyCall = ({ cot_type = '' }: Pick<CotDetection, 'cot_type'>): boolean =>
  cot_type.startsWith('b-a-') && cot_type !== emergencyEnd;
export const emergencyEnd = 'b-a-o-can';

/** What a detector says that it has found, such as a person. A score tells it from "Thermal blanket found". */
export const isDetectorHit = ({ sord, uid = '', remarks }: Partial<CotDetection>): boolean =>
  Boolean(sord) || /^sord[-.]/i.test(uid) || /(?:Conf|Thermal|ArcFace)[:\s]+\.?\d/i.test(remarks ?? '');
