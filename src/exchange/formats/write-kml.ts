/** Map items as KML 2.2, in folders. */
import type { Position } from 'geojson';
import { settings } from '../../core/settings/settings';
import type { MapObject } from '../../objects/store/map-object';
import { findFolder } from '../../objects/store/object-store';
import {
  closeRing,
  fileShapeOf,
  itemVertices,
  objectPoint,
  rangeRings,
  sectorRingLngLat,
  toPosition,
} from './item-shapes';
import { escapeXml, formatDecimal, optionalElement } from './xml';

/** KML has the alpha first, and red last. */
export function kmlColor(color: string | null | undefined, alpha = 'ff'): string {
  const digits = (color || '#ef4444').replace('#', '');
  const all = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  const [, red, green, blue] = /^(..)(..)(..)$/.exec(all) ?? ['', 'ef', '44', '44'];
  return `${alpha}${blue}${green}${red}`.toLowerCase();
}

const colorElement = (item: MapObject, alpha?: string): string =>
  `<color>${escapeXml(kmlColor(item.color, alpha))}</color>`;

const lineStyle = (item: MapObject, width: number): string =>
  `<LineStyle>${colorElement(item)}<width>${escapeXml(item.thickness || width)}</width></LineStyle>`;

const areaStyle = (item: MapObject, alpha: string): string =>
  `${lineStyle(item, 2)}<PolyStyle>${colorElement(item, alpha)}</PolyStyle>`;

function fillAlpha({ fillOpacity }: MapObject): string {
  const alpha = Math.round(Math.min(1, Math.max(0, fillOpacity ?? 0.2)) * 255);
  return alpha.toString(16).padStart(2, '0');
}

const coordinates = (positions: Position[]): string =>
  `<coordinates>${positions.map(([lng, lat]) => `${formatDecimal(lng)},${formatDecimal(lat)},0`).join(' ')}</coordinates>`;

const point = (position: Position): string => `<Point>${coordinates([position])}</Point>`;
const polygon = (ring: Position[]): string =>
  `<Polygon><outerBoundaryIs><LinearRing>${coordinates(ring)}</LinearRing></outerBoundaryIs></Polygon>`;

/** The style and the geometry; null for what has none. */
function drawItem(item: MapObject): [style: string, geometry: string] | null {
  const line = itemVertices(item).map(toPosition);
  const centre = objectPoint(item);
  switch (fileShapeOf(item)) {
    case 'point':
      return centre ? [`<IconStyle>${colorElement(item)}</IconStyle>`, point(toPosition(centre))] : null;
    case 'line':
      if (line.length === 0) return null;
      return [lineStyle(item, 3), `<LineString><tessellate>1</tessellate>${coordinates(line)}</LineString>`];
    case 'area':
      return line.length > 0 ? [areaStyle(item, fillAlpha(item)), polygon(closeRing(line))] : null;
    case 'sector': {
      const ring = sectorRingLngLat(item);
      return ring ? [areaStyle(item, fillAlpha(item)), polygon(ring)] : null;
    }
    case 'range': {
      if (!centre) return null;
      const parts = [point(toPosition(centre)), ...(rangeRings(item) ?? []).map(polygon)];
      return [areaStyle(item, '14'), `<MultiGeometry>${parts.join('')}</MultiGeometry>`];
    }
    default:
      return null;
  }
}

function writePlacemark(item: MapObject): string | null {
  const drawing = drawItem(item);
  if (!drawing) return null;
  const [style, geometry] = drawing;
  const words = `<name>${escapeXml(item.name)}</name>${optionalElement('description', item.desc)}`;
  return `<Placemark>${words}<Style>${style}</Style>${geometry}</Placemark>`;
}

export function buildKml(items: readonly MapObject[]): string {
  const groups = new Map<string, string[]>();
  for (const item of items) {
    const placemark = writePlacemark(item);
    if (!placemark) continue;
    const folder = String(item.folderId || '');
    const group = groups.get(folder);
    if (group) group.push(placemark);
    else groups.set(folder, [placemark]);
  }
  const content = [...groups].flatMap(([folder, placemarks]) => {
    if (!folder) return placemarks.map((line) => `    ${line}`);
    const name = escapeXml(findFolder(folder)?.name || 'Folder');
    return [
      '    <Folder>',
      `      <name>${name}</name>`,
      ...placemarks.map((line) => `      ${line}`),
      '    </Folder>',
    ];
  });
  const lines = [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<kml xmlns="http://www.opengis.net/kml/2.2">',
    '  <Document>',
    `    <name>${escapeXml(settings.mapTitle || 'QUARLITH Export')}</name>`,
    ...content,
    '  </Document>',
    '</kml>',
  ];
  return `${lines.join('\n')}\n`;
}
