/** Map items as GPX 1.1: points are waypoints, everything else is tracks. */
import type { Position } from 'geojson';
import { settings } from '../../core/settings/settings';
import type { MapObject } from '../../objects/store/map-object';
import {
  closeRing,
  fileShapeOf,
  folderName,
  isoTimeOrNull,
  itemVertices,
  objectPoint,
  rangeRings,
  sectorRingLngLat,
  toPosition,
} from './item-shapes';
import { escapeXml, formatDecimal, optionalElement } from './xml';

const gpx = 'http://www.topografix.com/GPX/1/1';
const gpxStyle = 'http://www.topografix.com/GPX/gpx_style/0/2';

/** Six digits in capitals, without `#`. */
export function gpxLineColor(color: string | null | undefined): string {
  const digits = (color ?? '').replace('#', '').toUpperCase();
  const all = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  return all.length === 6 ? all : 'FF0000';
}

type TrackParts = { name: string; line: Position[]; desc?: string; times?: (string | null)[] };
type Point = { name: string; position: Position };

const place = ([lng, lat]: Position): string => `lat="${formatDecimal(lat)}" lon="${formatDecimal(lng)}"`;

/** The item's elements after its name. */
const details = (item: MapObject, desc: string | undefined): string[] =>
  [optionalElement('desc', desc), optionalElement('type', folderName(item))].filter(Boolean);

function writeWaypoint(item: MapObject, { name, position }: Point): string[] {
  const children = [`<name>${escapeXml(name)}</name>`, ...details(item, item.desc)];
  return [`  <wpt ${place(position)}>`, ...children.map((line) => `    ${line}`), '  </wpt>'];
}

function writeTrack(item: MapObject, { name, line, desc, times = [] }: TrackParts): string[] {
  const color = escapeXml(gpxLineColor(item.color));
  const points = line.map((position, index) => {
    const time = index === 0 ? times[0] : index === line.length - 1 ? times[1] : null;
    return time ? `      <trkpt ${place(position)}><time>${time}</time></trkpt>` : `      <trkpt ${place(position)}/>`;
  });
  return [
    '  <trk>',
    ...[`<name>${escapeXml(name)}</name>`, ...details(item, desc)].map((child) => `    ${child}`),
    `    <extensions><line xmlns="${gpxStyle}"><color>${color}</color></line></extensions>`,
    '    <trkseg>',
    ...points,
    '    </trkseg>',
    '  </trk>',
  ];
}

function partsOf(item: MapObject): { waypoint?: Point; tracks?: TrackParts[] } {
  const { desc, startedAt, endedAt } = item;
  const name = item.name ?? '';
  const line = itemVertices(item).map(toPosition);
  const centre = objectPoint(item);
  switch (fileShapeOf(item)) {
    case 'point':
      return { waypoint: centre && { name, position: toPosition(centre) } };
    case 'line':
      return { tracks: [{ name, desc, line, times: [isoTimeOrNull(startedAt), isoTimeOrNull(endedAt)] }] };
    case 'area':
      return line.length > 2 ? { tracks: [{ name: `${name} (polygon)`, desc, line: closeRing(line) }] } : {};
    case 'sector': {
      const ring = sectorRingLngLat(item);
      return ring ? { tracks: [{ name: `${name} (sector)`, desc, line: ring }] } : {};
    }
    case 'range':
      return {
        waypoint: centre && { name: `${name} (center)`, position: toPosition(centre) },
        tracks: rangeRings(item)?.map((ring, index) => ({ name: `${name} ring ${index + 1}`, line: ring })),
      };
    default:
      return {};
  }
}

export function buildGpx(items: readonly MapObject[]): string {
  const waypoints: string[][] = [];
  const tracks: string[][] = [];
  for (const item of items) {
    const parts = partsOf(item);
    if (parts.waypoint) waypoints.push(writeWaypoint(item, parts.waypoint));
    for (const track of parts.tracks ?? []) tracks.push(writeTrack(item, track));
  }
  const lines = [
    '<?xml version="1.0" encoding="UTF-8"?>',
    `<gpx version="1.1" creator="QUARLITH" xmlns="${gpx}" xmlns:xsi="http://www.w3.org/2001/XMLSchema-instance" xsi:schemaLocation="${gpx} ${gpx}/gpx.xsd">`,
    '  <metadata>',
    `    <name>${escapeXml(settings.mapTitle || 'QUARLITH Export')}</name>`,
    `    <time>${new Date().toISOString()}</time>`,
    '  </metadata>',
    ...waypoints.flat(),
    ...tracks.flat(),
    '</gpx>',
  ];
  return `${lines.join('\n')}\n`;
}
