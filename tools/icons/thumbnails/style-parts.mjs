/** What the map styles have in common: ways, views, and the two kinds of map that differ mostly in colours. */
import { places } from './landscape.mjs';

export const cased = (ink, casing, width, edge = 3) => [
  { ink: casing, width: width + edge },
  { ink, width },
];
export const plain = (ink, width, dash) => [{ ink, width, dash }];
/** A rail line with ties, as topographic maps draw it. */
const rails = (ink, width = 2) => [
  { ink, width },
  { ink, width: width * 4, dash: [width, 9] },
];
/** A rail line in stripes, as street maps draw it. */
export const stripes = (ink, gap) => [
  { ink, width: 5 },
  { ink: gap, width: 3, dash: [8, 8] },
];

export const frontier = (band, ink) => [
  { ink: band, width: 14 },
  { ink, width: 4, dash: [16, 7, 4, 7] },
];

export const flat = (colour) => [[0, colour]];
export const name = (key, text, ink, halo, more) => ({ text, at: places[key], ink, halo, ...more });

export const wholeCoast = { x: 0, y: 0, span: 256 };
export const townAndLake = { x: 58, y: 52, span: 150 };
export const townClose = { x: 78, y: 104, span: 76 };
export const mountains = { x: 128, y: 0, span: 128 };
export const openSea = { x: -70, y: 66, span: 220 };

/** Street maps differ in colours only; each colour here is one of the kinds of ground or way. */
export function streetMap({
  land,
  water,
  green,
  major,
  majorEdge,
  minor,
  minorEdge,
  rail,
  town,
  street,
  building,
  ...more
}) {
  return {
    view: townAndLake,
    land: flat(land),
    sea: flat(water),
    forest: green,
    town: { ground: town, street: street ?? minor, streetWidth: 4, building },
    ways: {
      river: plain(water, 7),
      railway: rail && plain(rail, 2.5),
      lane: cased(minor, minorEdge, 4),
      sideRoad: cased(minor, minorEdge, 5),
      road: cased(minor, minorEdge, 6),
      motorway: cased(major, majorEdge, 10),
    },
    ...more,
  };
}

/** Topographic maps: contours, relief, forest and the finer ways. */
export function topoMap({ land, water, forest, contour, major, majorEdge, minor, minorEdge, ...more }) {
  return {
    view: townAndLake,
    land,
    sea: flat(water),
    forest,
    relief: 0.45,
    contours: { step: 50, width: 1, ink: contour, index: true },
    town: { street: minorEdge, streetWidth: 2, building: '#3b3632' },
    ways: {
      river: plain(water, 6),
      trail: plain('#3b3632', 2.5, [8, 5]),
      loopTrail: plain('#3b3632', 2.5, [8, 5]),
      railway: rails('#3b3632', 2),
      sideRoad: cased(minor, minorEdge, 4),
      road: cased(minor, minorEdge, 5),
      motorway: cased(major, majorEdge, 8),
    },
    ...more,
  };
}

export const naturalImagery = {
  forest: '#30482c',
  field: '#8a9459',
  bare: '#8d7d62',
  snow: '#dde3e8',
  shallow: '#3f8390',
  deep: '#123650',
};
export const imageryRoads = (ink) => ({
  river: plain('#2c5a66', 5),
  road: plain(ink, 2.5),
  sideRoad: plain(ink, 2.5),
  motorway: plain(ink, 4),
});
export const imageryTown = { ground: '#98948a', street: '#c9c5ba', streetWidth: 2, building: '#e6e2da' };
