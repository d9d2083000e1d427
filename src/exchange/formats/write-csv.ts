/** Map items as a table for spreadsheets: one row each, at its first point. */
import { writeCsv } from '../../core/csv';
import type { MapObject } from '../../objects/store/map-object';
import { folderName, itemVertices, objectPoint } from './item-shapes';

const header = 'Name,Type,Folder,Lat,Lng,Color,Description,Visibility';
const quotedColumns = [true, false, true, false, false, false, true, false];

/** On one line, and no formula: a spreadsheet would run what a stranger has written. */
const plainText = (value: unknown): string =>
  String(value ?? '')
    .replace(/\r?\n/g, ' ')
    .replace(/^[=+\-@]/, "'$&");

export function buildCsv(items: readonly MapObject[]): string {
  const rows = items.map((item) => {
    const { lat, lng } = objectPoint(item) ?? itemVertices(item)[0] ?? {};
    return [
      plainText(item.name),
      plainText(item.type),
      plainText(folderName(item)),
      lat?.toFixed(6) ?? '',
      lng?.toFixed(6) ?? '',
      plainText(item.color),
      plainText(item.desc),
      item.visible ? 'visible' : 'hidden',
    ];
  });
  return [header, ...(rows.length > 0 ? [writeCsv(rows, quotedColumns)] : [])].join('\n');
}
