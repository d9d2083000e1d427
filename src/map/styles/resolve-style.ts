/** Finds the style document of a basemap, with terrain only where the view mode has it. */
import type { StyleSpecification } from 'maplibre-gl';
import { recordError } from '../../core/error-log';
import { translateText } from '../../core/i18n/translation';
import { showToast } from '../../ui/toasts';
import { currentViewMode, viewModeUsesTerrain } from '../camera/view-mode';
import { registerArchive, registeredArchives } from '../renderer/registered-archives';
import { fetchAppStyle } from '../renderer/url-schemes';
import { archiveIdOf, buildBasemapStyle } from './basemap-style';

/** An error that the archive store wrote for the user has a message worth showing. */
export const ownMessage = (error: unknown): string | undefined =>
  error instanceof Error && 'quarlStorageOwn' in error && error.quarlStorageOwn ? error.message : undefined;

/** A saved map that can't be opened is replaced by the online basemap. */
async function openArchive(id: string): Promise<void> {
  if (registeredArchives().has(id)) return;
  try {
    await registerArchive(id);
  } catch (error) {
    recordError(error, 'basemap-archive-resolve');
    console.warn('[basemap] saved map could not be registered; falling back to online basemap', error);
    const message =
      ownMessage(error) ?? translateText('That saved map could not be opened — showing the online basemap instead.');
    showToast(message, { type: 'warn', duration: 8000 });
  }
}

async function buildStyle(key: string): Promise<StyleSpecification> {
  const archive = registeredArchives().get(archiveIdOf(key) ?? '');
  if (archive) return (await import('./archive-style')).buildArchiveStyle(archive);
  const style = buildBasemapStyle(key);
  // The renderer would clear the map before it fetches a style by its address.
  return typeof style === 'string' ? fetchAppStyle(style) : style;
}

export async function resolveBasemapStyle(key: string): Promise<StyleSpecification> {
  const archiveId = archiveIdOf(key);
  if (archiveId !== null) await openArchive(archiveId);
  const style = await buildStyle(key);
  return viewModeUsesTerrain(currentViewMode()) ? style : stripTerrainFromStyle(style);
}

/** A style that is an address, or nothing at all, comes back as it is. */
export function stripTerrainFromStyle<Style>(style: Style): Style {
  if (typeof style !== 'object' || style === null) return style;
  const { terrain, sky, ...rest } = style as unknown as StyleSpecification;
  const { terrainDEM, ...sources } = rest.sources ?? {};
  const layers = (rest.layers ?? []).filter(({ type }) => type !== 'hillshade');
  return { ...rest, sources, layers } as Style;
}
