/** The features that map services send, made ready for their overlay. */
import type { Feature } from 'geojson';
import { geometryBounds } from '../core/geo/geometry-bounds';

/**
 * Undefined when the answer of a service holds none. Damaged ones are left out; those without a place are sound, and not
 * drawn.
 */
export function readFeatures(answer: unknown): Feature[] | undefined {
  const { features } = (answer ?? {}) as { features?: unknown };
  if (!Array.isArray(features)) return undefined;
  return features.filter((feature) => feature && (!feature.geometry || geometryBounds(feature.geometry)));
}

/** ArcGIS services say in one of two places that they have more features than they send. */
export function isCutOff(answer: unknown): boolean {
  const { exceededTransferLimit, properties } = answer as Partial<Record<string, unknown>>;
  return (
    exceededTransferLimit === true ||
    (properties as (typeof answer & { exceededTransferLimit?: unknown }) | undefined)?.exceededTransferLimit === true
  );
}

/** What the overlays are drawn from. `radius` is that of points, in pixels. */
export type FeatureStyle = { fillColor: string; stroke: string; radius?: number };

/** `popup` is what the user reads about a feature; without it, all that the service told. */
export const styleFeature = (feature: Feature, style: FeatureStyle, popup?: object): Feature => ({
  ...feature,
  properties: popup
    ? { ...style, _popup: popup }
    : { ...feature.properties, ...style, _popup: feature.properties ?? {} },
});
