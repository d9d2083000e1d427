/** The style tweaks there are, and which of them are on. */
import { services } from '../../core/services';
import { settings } from '../../core/settings/settings';

/** Drawn from data of its own; without it, a tweak is drawn from the map's vector tiles. */
export type TweakDrawing = 'counties' | 'parks' | 'contours' | 'labels' | 'overpass';

type TweakKind = {
  /** On until the user turns it off. */
  core?: true;
  special?: TweakDrawing;
};

const core = true;

/** In the order of the list and the legend. */
const kinds = {
  buildings: {},
  allroads: { core },
  highways: { core },
  railways: {},
  borders: { core },
  countylines: { special: 'counties' },
  parks: { special: 'parks' },
  water: { core },
  rivers: { core },
  trails: { core },
  offroad: { core },
  contours: { special: 'contours' },
  traillabels: { core },
  oceannames: { core, special: 'labels' },
  placenames: { core, special: 'labels' },
  powerlines: { special: 'overpass' },
  camps: {},
  viewpoints: {},
  peaks: { special: 'overpass' },
  fishing: { special: 'overpass' },
  boatlaunches: { special: 'overpass' },
  parking: { special: 'overpass' },
  businesses: {},
  medical: {},
  watersources: { special: 'overpass' },
  trailheads: { special: 'overpass' },
  passes: { special: 'overpass' },
  caves: { special: 'overpass' },
  aviation: { special: 'overpass' },
  sar: { special: 'overpass' },
  crossings: { special: 'overpass' },
} satisfies Record<string, TweakKind>;

export type StyleTweak = keyof typeof kinds;

export const styleTweakKinds: Record<StyleTweak, TweakKind> = kinds;
export const styleTweakKeys = Object.keys(kinds) as StyleTweak[];

/** A deployment may lack the data. */
export const isStyleTweakOffered = (key: StyleTweak): boolean => key !== 'parks' || services.parkArchive !== '';

export const isStyleTweak = (key: string): key is StyleTweak => Object.hasOwn(kinds, key);

/** Those that the user has turned on come first, in the order in which they were. */
export function activeStyleTweaks(): StyleTweak[] {
  const chosen = settings.styleTweaks.filter(isStyleTweak);
  const active = new Set([...chosen, ...styleTweakKeys.filter((key) => styleTweakKinds[key].core)]);
  return [...active].filter((key) => isStyleTweakOffered(key) && !settings.styleTweaksOff.includes(key));
}

export const isStyleTweakActive = (key: string): boolean => activeStyleTweaks().some((active) => active === key);
