/** The features that map services send, made ready for their overlay. */
import type { Feature } from 'geojson';
import { geometryBounds } from '../core/geo/geometry-bounds';

/** `isCut` when the service has more than it sends at once. */
export type Received = { features: Feature[]; isCut: boolean };

/**
 * Undefined when the answer of a service holds none. Damaged ones are left out; those without a place are sound, and not
 * drawn.
 */
export function readFeatures(answer: unknown): Received | undefined {
  const { features } = (answer ?? {}) as { features?: unknown };
  if (!Array.isArray(features)) return undefined;
  return {
    features: features.filter((feature) => feature && (!feature.geometry || geometryBounds(feature.geometry))),
    isCut: isCutOff(answer as Answer, features.length),
  };
}

type Limit = { exceededTransferLimit?: unknown };
type Answer = Limit & { properties?: Limit | null; numberMatched?: unknown; totalFeatures?: unknown };

/** ArcGIS services say so in one of two places. Those of a WFS tell how many there are, or "unknown". */
const isCutOff = (answer: Answer, count: number): boolean =>
  [answer, answer.properties].some((part) => part?.exceededTransferLimit === true) ||
  [answer.numberMatched, answer.totalFeatures].some((total) => Number(total) > count);

/** What the overlays are drawn from. `radius` is that of points, in pixels. */
export type FeatureStyle = { fillColor: string; stroke: string; radius?: number };

/** `popup` is what the user reads about a feature; without it, all that the service told. */
export const styleFeature = (feature: Feature, style: FeatureStyle, popup?: object): Feature => ({
  ...feature,
  properties: popup
    ? { ...style, _popup: popup }
    : { ...feature.properties, ...style, _popup: feature.properties ?? {} },
});
