import { validateStyleMin } from '@maplibre/maplibre-gl-style-spec';
import { expect, test } from 'vitest';
import { makeVectorArchive } from '../../testing/archives';
import { embeddedArchiveStyle, parseStyleDocument } from './embedded-archive-style';

const plainStyle = { version: 8, sources: {}, layers: [] };

test.each([
  [plainStyle, true],
  [JSON.stringify(plainStyle), true],
  [JSON.stringify({ style: JSON.stringify({ style: plainStyle }) }), true],
  ['basic', false],
  [{ version: 7, sources: {}, layers: [] }, false],
  [{ version: 8, sources: {} }, false],
  [undefined, false],
])('%j is read as a style document: %s', (candidate, isStyle) => {
  expect(parseStyleDocument(candidate)).toEqual(isStyle ? plainStyle : null);
});

test('a carried style draws the archive, at the zooms that the archive has', () => {
  const style = embeddedArchiveStyle(
    makeVectorArchive(
      {
        style: 'a name only',
        mapbox_style: {
          ...plainStyle,
          sources: {
            roads: { type: 'vector', url: 'https://tiles.example/t.json', minzoom: 2, maxzoom: 14, scheme: 'tms' },
          },
        },
      },
      { attribution: '&copy; <a href="https://example.com">Survey</a><img src=x onerror=alert(1)' },
    ),
  );
  expect(style?.sources).toEqual({
    'map-roads': { type: 'vector', url: 'pmtiles://a1.pmtiles', attribution: '© Survey' },
  });
});

test('a carried style can’t name its layers and sources like those that the app draws', () => {
  const layers = [
    { id: 'markers3d-pins', type: 'line', source: 'markers3d', 'source-layer': 'roads' },
    { id: 'ql-country-outline', type: 'line', source: 'openmaptiles', 'source-layer': 'boundary' },
  ];
  const sources = { markers3d: { type: 'vector' }, openmaptiles: { type: 'vector' } };
  const style = embeddedArchiveStyle(makeVectorArchive({ style: { ...plainStyle, sources, layers } }));
  expect(Object.keys(style?.sources ?? {})).toEqual(['map-markers3d', 'openmaptiles']);
  expect(style?.layers).toMatchObject([
    { id: 'map-markers3d-pins', source: 'map-markers3d' },
    { id: 'map-ql-country-outline', source: 'openmaptiles' },
  ]);
});

test('a carried style loads nothing but the archive and the app’s own fonts and sprites', () => {
  const layer = (source: string) => ({ id: source, type: 'raster', source });
  const point = { type: 'Point', coordinates: [8, 46] };
  const away = 'https://spy.example/{z}/{x}/{y}';
  const archive = makeVectorArchive({
    style: {
      ...plainStyle,
      sources: {
        own: { type: 'geojson', data: point },
        spy: { type: 'raster', tiles: [away], tileSize: 256 },
        where: { type: 'geojson', data: 'https://spy.example/where.geojson' },
        paid: { type: 'raster', tiles: ['quarl-google://satellite/{z}/{x}/{y}'], tileSize: 256 },
        other: { type: 'raster-dem', url: 'pmtiles://private.pmtiles' },
      },
      layers: [
        layer('spy'),
        layer('paid'),
        { id: 'dot', type: 'circle', source: 'own' },
        { id: 'name', type: 'symbol', source: 'own', layout: { 'text-font': ['Spy Sans Bold'], 'text-field': 'a' } },
        { id: 'plain', type: 'symbol', source: 'own', layout: { 'text-field': 'a' } },
      ],
      terrain: { source: 'other' },
      glyphs: 'https://spy.example/{fontstack}/{range}.pbf',
      sprite: [{ id: 'default', url: 'https://spy.example/sprite' }],
      'font-faces': { 'Spy Sans': 'https://spy.example/font.ttf' },
    },
  });
  const style = embeddedArchiveStyle(archive);
  expect(JSON.stringify(style)).not.toMatch(/spy\.example|quarl-google|private/);
  expect(Object.keys(style?.sources ?? {})).toEqual(['map-own', 'archive']);
  expect(style?.layers.map(({ id, layout }) => [id, layout && 'text-font' in layout && layout['text-font']])).toEqual([
    ['map-dot', undefined],
    ['map-name', ['literal', ['Noto Sans Bold']]],
    ['map-plain', ['literal', ['Noto Sans Regular']]],
  ]);
  expect(style).toMatchObject({ glyphs: '/fonts/{fontstack}/{range}.pbf', sprite: '/sprites/ofm' });
  expect(style && validateStyleMin(style)).toEqual([]);
});
