/** Where elevation comes from: the address of its tiles, and which saved archive serves an area. */
import { services } from '../core/services';
import { listArchives } from './archive-list';
import { mountedArchives } from './archive-reader';
import type { ArchiveBounds, ArchiveRecord } from './archive-record';

export type DemSource = { url: string; source: 'local' | 'network'; record: ArchiveRecord | null };

/** The public service's tiles. They are saved under the addresses that the terrain asks for. */
export const elevationTileTemplate = (): string =>
  services.elevationTiles.replace(/tilejson\.json$/, '{z}/{x}/{y}.webp');

type Edges = { south: number; west: number; north: number; east: number };

/** Null unless every edge is known. */
export function normaliseBounds(bounds: Partial<ArchiveBounds & Edges> | null | undefined): ArchiveBounds | null {
  if (!bounds) return null;
  const normalised = {
    minLat: bounds.minLat ?? bounds.south,
    minLon: bounds.minLon ?? bounds.west,
    maxLat: bounds.maxLat ?? bounds.north,
    maxLon: bounds.maxLon ?? bounds.east,
  };
  return Object.values(normalised).every(Number.isFinite) ? (normalised as ArchiveBounds) : null;
}

/** Edges that touch count. */
export const boundsIntersect = (a: ArchiveBounds, b: ArchiveBounds): boolean =>
  a.minLat <= b.maxLat && a.maxLat >= b.minLat && a.minLon <= b.maxLon && a.maxLon >= b.minLon;

/** Whether `b` lies wholly inside `a`. */
export const boundsContain = (a: ArchiveBounds, b: ArchiveBounds): boolean =>
  a.minLat <= b.minLat && a.maxLat >= b.maxLat && a.minLon <= b.minLon && a.maxLon >= b.maxLon;

/** In square degrees. */
export const boundsArea = ({ minLat, minLon, maxLat, maxLon }: ArchiveBounds): number =>
  Math.max(0, maxLat - minLat) * Math.max(0, maxLon - minLon);

const sharedArea = (a: ArchiveBounds, b: ArchiveBounds): number =>
  boundsArea({
    minLat: Math.max(a.minLat, b.minLat),
    minLon: Math.max(a.minLon, b.minLon),
    maxLat: Math.min(a.maxLat, b.maxLat),
    maxLon: Math.min(a.maxLon, b.maxLon),
  });

/**
 * Negative when `a` serves the area better: it covers it, and more closely, or has more of it; then the finer and the
 * newer one.
 */
function compareArchives(a: ArchiveRecord, b: ArchiveRecord, area: ArchiveBounds | null): number {
  if (area) {
    const containsBoth = boundsContain(a, area) && boundsContain(b, area);
    if (containsBoth) return boundsArea(a) - boundsArea(b);
    const byContaining = Number(boundsContain(b, area)) - Number(boundsContain(a, area));
    const byShare = sharedArea(b, area) - sharedArea(a, area);
    if (byContaining || byShare) return byContaining || byShare;
  }
  return (b.maxZoom || 0) - (a.maxZoom || 0) || b.importedAt - a.importedAt;
}

/** The best one, even if it doesn't meet the area. */
export async function findLocalDemArchive(
  bounds: Partial<ArchiveBounds & Edges> | null = null,
): Promise<ArchiveRecord | null> {
  const area = normaliseBounds(bounds);
  const archives = (await listArchives()).filter(({ kind }) => kind === 'dem');
  return archives.sort((a, b) => compareArchives(a, b, area))[0] ?? null;
}

/** Saved elevation is used once it is mounted, else the public service. */
export async function resolveDemSource({
  preferLocal = true,
  bounds = null as Partial<ArchiveBounds & Edges> | null,
} = {}): Promise<DemSource> {
  const record = preferLocal ? await findLocalDemArchive(bounds) : null;
  if (record && mountedArchives().has(record.id)) {
    return { url: `pmtiles://${record.fileName}`, source: 'local', record };
  }
  return { url: services.elevationTiles, source: 'network', record: null };
}
