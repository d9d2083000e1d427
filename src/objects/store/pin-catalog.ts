/** The pins that a point item can have. Their names are English in every language, as in the files that hold them. */

export type Pin = { id: string; label: string };
/**
 * A named group of pins. The order of `pins` carries over into the flat id list below, so moving a
 * pin or a whole group also moves its place there. `readonly` holds for the type checker alone:
 * nothing is frozen at run time, and the fields of a single pin stay writable even to the checker.
 * The types don't make ids unique, so a new pin needs an id that no other group uses.
 */
export type PinCategory = { name: string; pins: readonly Pin[] };

/** Drawn in the item's colour, with their centre on the point. */
export const pointSymbols: readonly Pin[] = [
  { id: 'pt_dot', label: 'Dot' },
  { id: 'pt_ring', label: 'Circle' },
  { id: 'pt_ring_dot', label: 'Circle Dot' },
  { id: 'pt_crosshair', label: 'Crosshair' },
  { id: 'pt_target', label: 'Target' },
  { id: 'pt_arrow_thin', label: 'Arrow' },
  { id: 'pt_arrow', label: 'Arrow Bold' },
  { id: 'pt_arrow_bold', label: 'Arrow Heavy' },
];

/** Pictures with their tip on the point. Each has a file in every pin set: see `tools/icons/draw-pins.mjs`. */
export const pinCatalog: readonly PinCategory[] = [
  {
    name: 'Navigation',
    pins: [
      { id: 'waypoint', label: 'Waypoint' },
      { id: 'flag', label: 'Flag' },
      { id: 'camp', label: 'Camp' },
      { id: 'summit', label: 'Summit' },
      { id: 'trailhead', label: 'Trailhead' },
      { id: 'viewpoint', label: 'Viewpoint' },
      { id: 'signpost', label: 'Signpost' },
    ],
  },
  {
    name: 'Hazards',
    pins: [
      { id: 'alert', label: 'Alert' },
      { id: 'hazard', label: 'Hazard' },
      { id: 'danger_nogo', label: 'No-Go' },
      { id: 'restricted', label: 'Restricted' },
      { id: 'cliff_drop', label: 'Cliff' },
      { id: 'washout', label: 'Washout' },
    ],
  },
  {
    name: 'Safety & Facilities',
    pins: [
      { id: 'first_aid', label: 'First Aid' },
      { id: 'safe_zone', label: 'Safe Zone' },
      { id: 'shelter', label: 'Shelter' },
      { id: 'ranger_station', label: 'Ranger' },
      { id: 'parking', label: 'Parking' },
      { id: 'restroom', label: 'Restroom' },
      { id: 'fuel_gas', label: 'Fuel' },
    ],
  },
  {
    name: 'Water & Fishing',
    pins: [
      { id: 'water', label: 'Water' },
      { id: 'stream', label: 'Stream' },
      { id: 'lake_pond', label: 'Lake' },
      { id: 'boat_launch', label: 'Boat Launch' },
      { id: 'fishing_spot', label: 'Fishing' },
      { id: 'rod_cast', label: 'Casting' },
      { id: 'catch_trophy', label: 'Trophy' },
    ],
  },
  {
    name: 'Hunting',
    pins: [
      { id: 'game_animal', label: 'Game' },
      { id: 'buck_deer', label: 'Buck' },
      { id: 'shot_kill', label: 'Harvest' },
      { id: 'stand_blind', label: 'Stand' },
      { id: 'trail_camera', label: 'Trail Cam' },
    ],
  },
  {
    name: 'Survey & Recon',
    pins: [
      { id: 'compass', label: 'Compass' },
      { id: 'survey_point', label: 'Survey' },
      { id: 'grid_area', label: 'Grid Area' },
      { id: 'photo_pin', label: 'Photo' },
      { id: 'note_report', label: 'Note' },
      { id: 'checklist', label: 'Checklist' },
      { id: 'inspection', label: 'Inspection' },
    ],
  },
  {
    name: 'Status & POI',
    pins: [
      { id: 'person', label: 'Person' },
      { id: 'gps_location', label: 'GPS Fix' },
      { id: 'star_poi', label: 'POI' },
      { id: 'favorite', label: 'Favorite' },
      { id: 'visited', label: 'Visited' },
      { id: 'unvisited', label: 'Unvisited' },
      { id: 'archived', label: 'Archived' },
    ],
  },
  {
    name: 'Access & Labels',
    pins: [
      { id: 'access_gate', label: 'Gate' },
      { id: 'gate_closure', label: 'Gate Closed' },
      { id: 'label_a', label: 'Label A' },
      { id: 'label_b', label: 'Label B' },
    ],
  },
];

/**
 * The ids of all pictures in one flat list, group by group in catalogue order: `waypoint` to
 * `signpost` take places 0 to 6, `alert` follows at 7, and `label_b` ends the 50 entries. It is
 * built once, when the module loads, so it has to stand below `pinCatalog`, and what is added to
 * the catalogue at run time would be missing here. An id used in two groups would appear twice, as
 * nothing removes duplicates. The symbols of `pointSymbols` are not included: a check against this
 * list alone rejects `pt_dot`.
 */
export const pinCatalogIds: readonly string[] = pinCatalog.flatMap(({ pins }) => pins.map(({ id }) => id));
