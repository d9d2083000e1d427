/** The map of sheets that people write on: the default basemap is dark, and a light one has the same tiles and layers. */
import type { LayerSpecification, StyleSpecification } from 'maplibre-gl';
import { recordError } from '../../core/error-log';
import { defaultBaseKey, vectorBasemaps } from '../../map/basemaps/basemap-table';
import { currentBaseKey } from '../../map/basemaps/layer-catalogue';
import { fetchAppStyle } from '../../map/renderer/url-schemes';

const lightBaseKey = 'vector:vt-colorful';

/** What lies on the basemap stays as it is, and so does a basemap that the user has chosen. */
export async function lightenBasemap(shown: StyleSpecification): Promise<StyleSpecification> {
  if (currentBaseKey() !== defaultBaseKey) return shown;
  try {
    const light = await fetchAppStyle(vectorBasemaps.get(lightBaseKey)?.style ?? '');
    const looks = new Map(light.layers.map(({ id, paint }) => [id, paint]));
    const lighten = (layer: LayerSpecification) =>
      looks.has(layer.id) ? ({ ...layer, paint: looks.get(layer.id) } as LayerSpecification) : layer;
    return { ...shown, layers: shown.layers.map(lighten) };
  } catch (error) {
    recordError(error, 'light-basemap', 'warn'); // a dark sheet is better than none
    return shown;
  }
}
