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
    roads: { type: 'vector', url: 'pmtiles://a1.pmtiles', attribution: '© Survey' },
  });
});

test('a carried style loads from the web only, and what else it asks for is left out', () => {
  const line = (id: string, source: string) => ({ id, type: 'raster', source });
  const archive = makeVectorArchive({
    style: {
      ...plainStyle,
      sources: {
        relief: { type: 'raster', tiles: ['https://tiles.example/{z}/{x}/{y}.png'], tileSize: 256 },
        paid: { type: 'raster', tiles: ['quarl-google://satellite/{z}/{x}/{y}'], tileSize: 256 },
        other: { type: 'raster-dem', url: 'pmtiles://private.pmtiles' },
      },
      layers: [line('relief', 'relief'), line('paid', 'paid')],
      terrain: { source: 'other' },
      glyphs: 'mapbox://fonts/{fontstack}/{range}.pbf',
      sprite: [{ id: 'default', url: 'javascript:alert(1)' }],
    },
  });
  const style = embeddedArchiveStyle(archive);
  expect(Object.keys(style?.sources ?? {})).toEqual(['relief', 'archive']);
  expect(style?.layers.map(({ id }) => id)).toEqual(['relief']);
  expect(style).toMatchObject({ glyphs: '/fonts/{fontstack}/{range}.pbf' });
  expect(style).not.toHaveProperty('terrain');
  expect(style).not.toHaveProperty('sprite');
  expect(style && validateStyleMin(style)).toEqual([]);
});
