/** A style for vector tiles of any schema: every layer of the data is drawn, coloured by a word in its name. */
import type { FilterSpecification, LayerSpecification, StyleSpecification } from 'maplibre-gl';
import type { ArchiveMetadata } from '../../archives/archive-record';
import type { RegisteredArchive } from '../renderer/registered-archives';
import { archiveSource, strangersName } from './archive-source';
import { makeStyle } from './new-style';

export type VectorLayer = { id: string; minzoom?: unknown; fields?: unknown };

/** The first word that a layer's name contains decides. */
const keywordColors = [
  ['water', '#3b6fb8'],
  ['landcover', '#94a3b8'],
  ['landuse', '#94a3b8'],
  ['park', '#365d3a'],
  ['building', '#4b4b56'],
  ['road', '#e2e8f0'],
  ['boundary', '#a3a3a3'],
  ['place', '#fbbf24'],
] as const;

/** The layers that the metadata of an archive lists; an entry without a name, or with one seen before, is left out. */
export function readVectorLayers(metadata: ArchiveMetadata | undefined): VectorLayer[] {
  const listed: unknown[] = Array.isArray(metadata?.vector_layers) ? metadata.vector_layers : [];
  const layers = new Map<string, VectorLayer>();
  for (const entry of listed) {
    const layer = entry as VectorLayer | null;
    if (typeof layer?.id === 'string' && layer.id && !layers.has(layer.id)) layers.set(layer.id, layer);
  }
  return [...layers.values()];
}

export function buildGenericVectorStyle(archive: RegisteredArchive): StyleSpecification {
  const vectorLayers = readVectorLayers(archive.metadata);
  return makeStyle({ archive: archiveSource(archive) }, [
    { id: 'archive-background', type: 'background', paint: { 'background-color': '#1e1e2e' } },
    ...[...vectorLayers.flatMap(drawShapes), ...vectorLayers.filter(hasNames).map(drawNames)].map(keepOwnNamesFree),
  ]);
}

const keepOwnNamesFree = (layer: LayerSpecification): LayerSpecification => ({ ...layer, id: strangersName(layer.id) });

const hasNames = ({ fields }: VectorLayer): boolean =>
  typeof fields === 'object' && fields !== null && Object.hasOwn(fields, 'name');

const isRoad = ({ id }: VectorLayer): boolean => id.toLowerCase().includes('road');

const isGeometry = (...types: string[]): FilterSpecification => ['match', ['geometry-type'], types, true, false];
const isPolygon = isGeometry('Polygon', 'MultiPolygon');
const isLineOrPolygon = isGeometry('LineString', 'MultiLineString', 'Polygon', 'MultiPolygon');
const isPoint = isGeometry('Point', 'MultiPoint');

function drawShapes(layer: VectorLayer): LayerSpecification[] {
  const { id, minzoom } = layer;
  const color = keywordColors.find(([word]) => id.toLowerCase().includes(word))?.[1];
  const isZoom = typeof minzoom === 'number' && minzoom >= 0 && minzoom <= 24;
  // No `maxzoom` of the data: the map stretches the deepest tiles, and there they must stay visible.
  const data = { source: 'archive', 'source-layer': id, minzoom: isZoom ? minzoom : 0, maxzoom: 24 };
  return [
    {
      ...data,
      id: `${id}-fill`,
      type: 'fill',
      filter: isPolygon,
      paint: { 'fill-color': color ?? '#3a3a4a', 'fill-opacity': 0.55 },
    },
    {
      ...data,
      id: `${id}-line`,
      type: 'line',
      filter: isLineOrPolygon,
      paint: { 'line-color': color ?? '#cbd5e1', 'line-width': isRoad(layer) ? 1.2 : 0.6, 'line-opacity': 0.85 },
    },
    {
      ...data,
      id: `${id}-circle`,
      type: 'circle',
      filter: isPoint,
      paint: {
        'circle-color': color ?? '#fbbf24',
        'circle-radius': 2.5,
        'circle-stroke-color': '#000',
        'circle-stroke-width': 0.5,
      },
    },
  ];
}

const drawNames = (layer: VectorLayer): LayerSpecification => ({
  id: `${layer.id}-label`,
  type: 'symbol',
  source: 'archive',
  'source-layer': layer.id,
  minzoom: 10,
  layout: {
    'text-field': ['coalesce', ['get', 'name'], ['get', 'name:en'], ''],
    'text-size': 11,
    'text-font': ['Noto Sans Regular'],
    'symbol-placement': isRoad(layer) ? 'line' : 'point',
  },
  paint: { 'text-color': '#f1f5f9', 'text-halo-color': '#000', 'text-halo-width': 1 },
});
