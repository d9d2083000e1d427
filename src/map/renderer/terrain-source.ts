/** Where the map's elevation comes from: a saved archive that covers the view, else the public tile service. */
import type { RasterDEMSourceSpecification } from 'maplibre-gl';
import { findLocalDemArchive, resolveDemSource } from '../../archives/elevation-archives';
import { attempt } from '../../core/error-log';
import { moduleState } from '../../core/module-state';
import { isOnline } from '../../core/network';
import { services } from '../../core/services';
import { getViewBounds } from '../map-view';
import { registerArchive } from './registered-archives';

export type TerrainSource = Pick<RasterDEMSourceSpecification, 'tileSize' | 'encoding' | 'maxzoom'> & {
  url: string;
  source: 'local' | 'network';
};

/** Null until terrain is first asked for. */
const state = moduleState(() => ({ source: null as TerrainSource | null }));

async function findTerrainSource(): Promise<TerrainSource> {
  const bounds = getViewBounds();
  const archive = await findLocalDemArchive(bounds);
  if (archive) await attempt('archive-register', () => registerArchive(archive.id));
  const { url, source, record } = await resolveDemSource({ preferLocal: true, bounds });
  if (source !== 'local' || !record) return { url, source: 'network' };
  return {
    url: `pmtiles://${record.fileName}`,
    source: 'local',
    tileSize: 512,
    encoding: 'terrarium',
    maxzoom: record.maxZoom,
  };
}

const publicSource = (): TerrainSource => ({ url: services.elevationTiles, source: 'network' });

export async function refreshTerrainSource(): Promise<TerrainSource> {
  // Any failure leaves the public service.
  state.source = await findTerrainSource().catch(publicSource);
  return state.source;
}

/** The public service describes its tiles itself. */
export function terrainDemSource(): RasterDEMSourceSpecification {
  const { url, source, tileSize = 512, encoding = 'terrarium' } = state.source ?? publicSource();
  return source === 'local' ? { type: 'raster-dem', url, tileSize, encoding } : { type: 'raster-dem', url };
}

/** For the sources of a style. */
export const terrainSources = () => ({ terrainDEM: terrainDemSource() });

export const isTerrainSourceReachable = (): boolean => state.source?.source === 'local' || isOnline();
