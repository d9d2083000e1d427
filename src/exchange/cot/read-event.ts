/** Reads CoT events and their details from XML. */
import { normalizeDegrees } from '../../core/geo/great-circle';
import { allChatRooms, type CotDetail, type CotEvent, type CotShape, type SordBlock } from './cot-record';
import { attributeOf, findChild, readXml, writeChildren, type XmlElement } from './xml-tree';

const numberOrNull = (text: string | undefined): number | null => {
  const number = Number.parseFloat(text ?? '');
  return Number.isFinite(number) ? number : null;
};

export function readCotShape(detail: XmlElement): CotShape {
  const links = detail.children.get('link') ?? [];
  const points = links.flatMap((link) => {
    const [lat, lon] = (attributeOf(link, 'point') ?? '').split(',').map(numberOrNull);
    return lat != null && lon != null ? { lat, lon } : [];
  });
  const colorOf = (name: string): string | null => {
    const element = findChild(detail, name);
    return attributeOf(element, 'value') || attributeOf(element, 'argb') || null;
  };
  const ellipse = findChild(findChild(detail, 'shape'), 'ellipse');
  const [major, minor] = ['major', 'minor'].map((name) => numberOrNull(attributeOf(ellipse, name)) ?? 0);
  return {
    points,
    stroke: colorOf('strokeColor'),
    fill: colorOf('fillColor'),
    weight: numberOrNull(attributeOf(findChild(detail, 'strokeWeight'), 'value')),
    radius: major > 0 ? Math.max(major, minor) : null,
    archived: detail.children.has('archive'),
    deleteTarget: attributeOf(links[0], 'relation') === 'none' ? (attributeOf(links[0], 'uid') ?? '') : '',
  };
}

export function readSordBlock(sord: XmlElement): SordBlock {
  const [thresholds, source, mission, tier, media] = ['thresholds', 'source', 'mission', 'tier', 'media'].map((name) =>
    findChild(sord, name),
  );
  const textOf = (element: XmlElement, name: string): string => attributeOf(element, name) ?? '';
  const numberOf = (element: XmlElement, name: string): number | null => numberOrNull(attributeOf(element, name));
  const scores: SordBlock['scores'] = { thermal: null, reid: null, composite: null };
  for (const score of sord.children.get('score') ?? []) {
    const type = textOf(score, 'type').toLowerCase();
    if (Object.hasOwn(scores, type)) scores[type as keyof typeof scores] = numberOf(score, 'value');
  }
  return {
    schema: Number.parseFloat(textOf(sord, 'schema')),
    scores,
    thresholds: thresholds
      ? { autoalert: numberOf(thresholds, 'autoalert'), review: numberOf(thresholds, 'review') }
      : null,
    source: source
      ? {
          sensor: textOf(source, 'sensor'),
          mode: textOf(source, 'mode'),
          altitudeAglM: numberOf(source, 'altitude_agl_m'),
        }
      : null,
    mission: mission ? { id: textOf(mission, 'id'), op: textOf(mission, 'op') } : null,
    tier: attributeOf(tier, 'value') ?? null,
    media: media ? { type: textOf(media, 'type'), url: textOf(media, 'url'), bytes: numberOf(media, 'bytes') } : null,
  };
}

function readChat(detail: XmlElement): CotDetail['chat'] {
  const chat = findChild(detail, '__chat');
  return (
    (chat && {
      sender: attributeOf(chat, 'senderCallsign') ?? '',
      room: attributeOf(chat, 'chatroom') || allChatRooms,
      id: attributeOf(chat, 'id') ?? '',
      senderUid: attributeOf(findChild(chat, 'chatgrp'), 'uid0') || attributeOf(findChild(detail, 'link'), 'uid') || '',
    }) ??
    null
  );
}

function readDetail(detail: XmlElement): CotDetail {
  const read = (name: string, attribute: string): string | undefined => attributeOf(findChild(detail, name), attribute);
  const course = numberOrNull(read('track', 'course'));
  const sord = findChild(detail, 'sord');
  return {
    remarks: findChild(detail, 'remarks')?.text ?? '',
    colorArgb: read('color', 'argb') ?? null,
    callsign: read('contact', 'callsign') ?? '',
    endpoint: read('contact', 'endpoint') ?? '',
    takvPlatform: read('takv', 'platform') ?? '',
    course: course === null ? null : normalizeDegrees(course),
    sord: sord ? readSordBlock(sord) : null,
    shape: readCotShape(detail),
    chat: readChat(detail),
  };
}

const noDetail: XmlElement = { attributes: {}, text: '', children: new Map() };

/** Of the XML within a detail. Where it can't be read, the event is still worth having. */
export function parseCotDetail(fragment: string): CotDetail {
  try {
    return readDetail(readXml(fragment, { allowBooleanAttributes: true }));
  } catch (error) {
    console.warn('[link/cot-detail] detail fragment did not parse:', error);
    return readDetail(noDetail);
  }
}

export const serializeCotDetail = writeChildren;

/** Null without a point. */
function readEvent(event: XmlElement): CotEvent | null {
  const point = findChild(event, 'point');
  if (!point) return null;
  const textOf = (name: string): string => attributeOf(event, name) ?? '';
  const timeOf = (name: string): number => Date.parse(textOf(name)) || 0;
  const [lat, lon, hae, ce, le] = ['lat', 'lon', 'hae', 'ce', 'le'].map((name) =>
    numberOrNull(attributeOf(point, name)),
  );
  // Half a position is none: a missing latitude must not become a place on the equator.
  const place = lat === null || lon === null ? { lat: 0, lon: 0 } : { lat, lon };
  const detail = findChild(event, 'detail') ?? noDetail;
  const detailParsed = readDetail(detail);
  const group = findChild(detail, '__group');
  return {
    type: textOf('type'),
    uid: textOf('uid'),
    how: textOf('how'),
    sendTimeMs: timeOf('time'),
    startTimeMs: timeOf('start'),
    staleTimeMs: timeOf('stale'),
    staleIso: textOf('stale'),
    ...place,
    hae: hae ?? 0,
    ce: ce ?? 0,
    le: le ?? 0,
    callsign: detailParsed.callsign,
    groupName: attributeOf(group, 'name') ?? '',
    groupRole: attributeOf(group, 'role') ?? '',
    xmlDetail: serializeCotDetail(detail),
    detailParsed,
  };
}

/** Of several events the first. */
export function parseCotEventXml(text: string): CotEvent | null {
  if (!text.trim()) return null;
  try {
    const event = findChild(readXml(text), 'event');
    return event ? readEvent(event) : null;
  } catch (error) {
    console.warn('[link/cot-xml] CoT XML did not parse:', error);
    return null;
  }
}

const findEvents = ({ children }: XmlElement): XmlElement[] =>
  [...children].flatMap(([name, elements]) => (name === 'event' ? elements : elements.flatMap(findEvents)));

const readEvents = (text: string): CotEvent[] => findEvents(readXml(text)).flatMap((event) => readEvent(event) ?? []);

/** All events of a file. A torn one gives those that are whole. */
export function readCotFile(text: string): { events: CotEvent[]; isTorn: boolean } {
  try {
    return { events: readEvents(text), isTorn: false };
  } catch {
    return { events: cutOutEvents(text).flatMap(readWholeEvent), isTorn: true };
  }
}

/** The events that are complete in a text. */
export function cutOutEvents(text: string): string[] {
  const ending = '</event>';
  return text
    .split(ending)
    .slice(0, -1)
    .flatMap((part) => {
      const start = part.search(/<event[\s>]/);
      return start < 0 ? [] : part.slice(start) + ending;
    });
}

function readWholeEvent(text: string): CotEvent[] {
  try {
    return readEvents(text);
  } catch {
    return [];
  }
}
