/** Chooses the elevation for the view. It loads when the map first has relief. */
import type { RasterDEMSourceSpecification } from 'maplibre-gl';
import {
  boundsContain,
  boundsIntersect,
  findLocalDemArchive,
  resolveDemSource,
} from '../../archives/elevation-archives';
import { attempt } from '../../core/error-log';
import { getViewBounds } from '../map-view';
import { registerArchive } from './registered-archives';

export type TerrainSource = Pick<RasterDEMSourceSpecification, 'tileSize' | 'encoding' | 'maxzoom'> & {
  url: string;
  source: 'local' | 'network';
};

/**
 * A saved archive that covers the view, else the public service. Where that can't be reached, an archive with a part of the
 * view is better than none.
 */
export async function findTerrainSource(isServiceThere: boolean): Promise<TerrainSource> {
  const bounds = getViewBounds();
  const archive = await findLocalDemArchive(bounds);
  const serves = isServiceThere ? boundsContain : boundsIntersect;
  const preferLocal = archive !== null && bounds !== null && serves(archive, bounds);
  if (preferLocal) await attempt('archive-register', () => registerArchive(archive.id));
  const { url, source, record } = await resolveDemSource({ preferLocal, bounds });
  if (source !== 'local' || !record) return { url, source: 'network' };
  return {
    url: `pmtiles://${record.fileName}`,
    source: 'local',
    tileSize: 512,
    encoding: 'terrarium',
    maxzoom: record.maxZoom,
  };
}
