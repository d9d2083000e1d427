/**
 * The addresses of every outside service. A build replaces some of them with `VITE_SERVICES`, a JSON record of the same
 * names; a test assigns them. An empty address means that this deployment has no such service.
 */
import { moduleState } from './module-state';

const defaults = {
  /** The QUARLITH account service; paths such as `/v1/telemetry/ping` are added to it. */
  account: '',
  website: '',
  /** The address to which users write when the app can't send their report. */
  supportContact: '',
  // The list of published plugins, a plain one for when that fails, and the page where authors hand theirs in
  pluginCatalogue: '',
  pluginIndex: '',
  pluginSubmitPage: '',
  /** How the ids of the maker's own plugins begin, such as `com.example.`. */
  ownPluginPrefix: '',
  documentation: '',
  /** Hosts and file name of web-analytics beacons: blockers stop them, so their failed loads are no errors. */
  analyticsHosts: [] as string[],
  analyticsBeacon: '/beacon.min.js',

  /** The host of the ready-made offline maps in `data/offline-packages.json`. */
  mapPackages: '',
  // Pages from which the user can get an offline map
  protomapsPage: 'https://app.protomaps.com/',
  geofabrikPage: 'https://download.geofabrik.de/',
  bbbikePage: 'https://extract.bbbike.org/',

  /**
   * Finds places by name, as Nominatim answers under `/search`. The public server is for trying the app out: it allows
   * one request a second for all its users together, and none while someone types.
   */
  geocoder: 'https://nominatim.openstreetmap.org',

  // City-level positions for computers without a receiver. The first two belong together: one tells the public internet
  // address, the other finds it on the map and needs a token from the build. The third needs none.
  ipEcho: 'https://api.ipify.org',
  ipLocation: 'https://api.findip.net',
  ipLocationToken: '',
  openIpLocation: 'https://ipwho.is/',

  // Team Sync over the internet. All members of a session need the same signalling servers, on which they find each other:
  // a change keeps those with an older version away. STUN servers tell a device its public address. Where a network lets
  // no direct connection through, as many mobile ones do, a TURN server passes the data on.
  signalling: [
    'wss://relay.flashapp.me',
    'wss://nostr.chaima.info',
    'wss://relay.layer.systems',
    'wss://nostr.stakey.net',
    'wss://relay.nostrmap.net',
  ],
  stun: ['stun:stun.l.google.com:19302', 'stun:stun.cloudflare.com:3478'],
  turn: [] as RTCIceServer[],

  /** The relay in front of this deployment's own TAK server, such as `wss://tak.example.org`. */
  takRelay: '',

  // Pages that plan the way to a point
  googleDirections: 'https://www.google.com/maps/dir/',
  appleDirections: 'https://maps.apple.com/',
  openStreetMapDirections: 'https://www.openstreetmap.org/directions',
  /** The map that opens from a shared position. */
  sharedMap: 'https://www.openstreetmap.org/',

  /** Joins waypoints along trails, as a BRouter server answers under `/brouter`. */
  trailRouting: 'https://brouter.de',

  /** Answer questions in Overpass QL about what is on OpenStreetMap. They are asked in turn. */
  overpassServers: [
    'https://overpass-api.de/api/interpreter',
    'https://lz4.overpass-api.de/api/interpreter',
    'https://z.overpass-api.de/api/interpreter',
    'https://overpass.kumi.systems/api/interpreter',
    'https://overpass.private.coffee/api/interpreter',
    'https://maps.mail.ru/osm/tools/overpass/api/interpreter',
  ],

  // A PMTiles archive of the same points for the whole map: on a server, and as a file that comes with the app. With one
  // of them, nobody has to gather points.
  poiArchive: '',
  shippedPoiArchive: '',
  /** A PMTiles archive of national and state parks. The app comes without it. */
  parkArchive: '',

  /** A TileJSON document of elevation tiles, which says how they encode heights. */
  elevationTiles: 'https://tiles.mapterhorn.com/tilejson.json',
  // Tell the elevation of single points; the first also forecasts the weather
  openMeteo: 'https://api.open-meteo.com',
  openTopoData: 'https://api.opentopodata.org',
  openElevation: 'https://api.open-elevation.com',
  /** Asked for the weather when the first service doesn't answer, as Locationforecast 2.0 does. */
  metNorway: 'https://api.met.no',
  /** The level of the sea by the hour. */
  openMeteoMarine: 'https://marine-api.open-meteo.com',

  // Vector tiles: those in the Shortbread schema, the TileJSON document of those in the OpenMapTiles schema, and relief
  shortbreadTiles: 'https://tiles.versatiles.org/tiles/osm/{z}/{x}/{y}',
  openFreeMap: 'https://tiles.openfreemap.org/planet',
  openFreeMapRelief: 'https://tiles.openfreemap.org/natural_earth/ne2sr/{z}/{x}/{y}.png',

  // Map providers that need the user's own key: where their tiles come from, and the page that gives keys
  googleTiles: 'https://tile.googleapis.com',
  googleKeyPage: 'https://console.cloud.google.com/google/maps-apis/credentials',
  bingTiles: 'https://dev.virtualearth.net',
  bingKeyPage: 'https://www.bingmapsportal.com',
  azureTiles: 'https://atlas.microsoft.com',
  azureKeyPage: 'https://portal.azure.com',
  ionTiles: 'https://api.cesium.com',
  ionKeyPage: 'https://ion.cesium.com/tokens',
  mapboxTiles: 'https://api.mapbox.com',
  mapboxKeyPage: 'https://account.mapbox.com/access-tokens',
  maptilerTiles: 'https://api.maptiler.com',
  maptilerKeyPage: 'https://cloud.maptiler.com/account/keys',
  hereTiles: 'https://maps.hereapi.com',
  hereKeyPage: 'https://platform.here.com',
  tomtomTiles: 'https://api.tomtom.com',
  tomtomKeyPage: 'https://developer.tomtom.com',
  stadiaTiles: 'https://tiles.stadiamaps.com',
  stadiaKeyPage: 'https://client.stadiamaps.com',
  thunderforestTiles: 'https://tile.thunderforest.com',
  thunderforestKeyPage: 'https://manage.thunderforest.com',
  osTiles: 'https://api.os.uk',
  osKeyPage: 'https://osdatahub.os.uk',

  // Hazards of the moment, as features. The first two are feature services of ArcGIS, with the publisher's folder.
  fireDetections: 'https://services9.arcgis.com/RHVPKKiFTONKtxq3',
  wildfires: 'https://services3.arcgis.com/T4QMspbfLg3qTGWY',
  earthquakes: 'https://earthquake.usgs.gov',
  avalancheForecast: 'https://api.avalanche.org',
  // GeoJSON files of boundaries, such as `/data/us/reservations.geojson`. The app comes without them.
  tribalLands: '',
  huntUnits: '',

  // Hosts of map tiles, to which the tables of basemaps and overlays add their paths. `{s}` is one of a, b and c.
  blm: 'https://gis.blm.gov',
  cyclosm: 'https://{s}.tile-cyclosm.openstreetmap.fr',
  emodnet: 'https://tiles.emodnet-bathymetry.eu',
  eox: 'https://tiles.maps.eox.at',
  esri: 'https://server.arcgisonline.com',
  esriHostedTiles: 'https://tiles.arcgis.com',
  esriMapTiles: 'https://fly.maptiles.arcgis.com',
  fema: 'https://hazards.fema.gov',
  fishAndWildlife: 'https://fwspublicservices.wim.usgs.gov',
  forestService: 'https://apps.fs.usda.gov',
  iowaMesonet: 'https://mesonet.agron.iastate.edu',
  mrlc: 'https://www.mrlc.gov',
  noaaCharts: 'https://gis.charttools.noaa.gov',
  noaaMaritime: 'https://maritimeboundaries.noaa.gov',
  noaaWeather: 'https://mapservices.weather.noaa.gov',
  openSeaMap: 'https://tiles.openseamap.org',
  openSnowMap: 'https://tiles.opensnowmap.org',
  openStreetMap: 'https://{s}.tile.openstreetmap.org',
  openTopoMap: 'https://{s}.tile.opentopomap.org',
  osmFrance: 'https://{s}.tile.openstreetmap.fr',
  usgsBasemaps: 'https://basemap.nationalmap.gov',
  usgsCartography: 'https://carto.nationalmap.gov',
  usgsElevation: 'https://elevation.nationalmap.gov',
  usgsHydrography: 'https://hydro.nationalmap.gov',
  versaTiles: 'https://tiles.versatiles.org',
  versaTilesSources: 'https://versatiles.org/sources/',
};

export const services = moduleState((): typeof defaults => ({
  ...defaults,
  ...JSON.parse(import.meta.env?.VITE_SERVICES || '{}'),
}));

/** Whether this deployment has the service that the app comes with. One in its place may know less of the earth. */
export const isDefaultService = (name: keyof typeof defaults): boolean => services[name] === defaults[name];
