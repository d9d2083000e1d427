/*
 * Checks the addresses built for ArcGIS and WMS tiles, and the sublayer definitions that tell an
 * ArcGIS service how to draw.
 */
import { expect, test } from 'vitest';
import { buildArcgisDynamicLayers, buildArcgisExportUrl, buildWmsTileUrl, esriMarkerSymbol } from './tile-urls';

test('an ArcGIS export asks for the box of the tile, and for the drawing rather than the layers', () => {
  // Tile 0/0 at zoom 0 is the whole Web Mercator square, so the box runs from minus to plus half
  // the equator's length in metres.
  const query =
    'bbox=-20037508.342789244%2C-20037508.342789244%2C20037508.342789244%2C20037508.342789244' +
    '&bboxSR=3857&imageSR=3857&size=256%2C256&dpi=96&format=png32&transparent=true&f=image';
  const service = 'https://host/MapServer';
  expect(buildArcgisExportUrl(`${service}/`, 0, 0, 0, 'show:1')).toBe(`${service}/export?${query}&layers=show%3A1`);
  // Even the text of an empty list counts as a drawing, and `layers` is then left out.
  expect(buildArcgisExportUrl(service, 0, 0, 0, 'show:1', '[]')).toBe(
    `${service}/export?${query}&dynamicLayers=%5B%5D`,
  );
});

test.each([
  ['https://host/wms', 'https://host/wms?SERVICE=WMS&'],
  ['https://host/wms?map=a', 'https://host/wms?map=a&SERVICE=WMS&'],
])('the query of a WMS tile joins %s', (service, start) => {
  const url = buildWmsTileUrl(service, 'a,b', undefined, 0, 0, 0);
  expect(url).toContain(start);
  // `searchParams` decodes the values, so the comparison doesn't depend on how the comma is
  // escaped.
  expect(Object.fromEntries(new URL(url).searchParams)).toMatchObject({ LAYERS: 'a,b', STYLES: '', VERSION: '1.3.0' });
});

test('a drawing definition holds the colours as numbers, and labels only where a label symbol is given', () => {
  const symbol = esriMarkerSymbol('#f59e0b', 4);
  // `f5`, `9e` and `0b` are 245, 158 and 11; the fourth number is the opacity, out of 255.
  expect(symbol.color).toEqual([245, 158, 11, 235]);
  const [plain, labelled] = buildArcgisDynamicLayers([
    [1, symbol],
    [2, symbol, { type: 'esriTS' }, 'gaz_name'],
  ]);
  expect(plain?.drawingInfo).toEqual({ renderer: { type: 'simple', symbol }, showLabels: false });
  expect(labelled?.drawingInfo).toMatchObject({ showLabels: true, labelingInfo: [{ labelExpression: '[gaz_name]' }] });
});
