/**
 * The questions and answers of the help panel. Answers are plain text; menu paths in them use the words of the page, so a
 * change there is a change here.
 */
import { foldText } from '../../core/i18n/search-text';
import { markForTranslation, translateText } from '../../core/i18n/translation';
import { findPageAction } from '../../ui/page-actions';

/**
 * One question with what decides whether and how it is shown. The two kinds of `needs` work at
 * different levels: the one of the topic hides the whole entry, the one in `more` leaves out just
 * that addition. Both are names of page actions and are looked up whenever topics are drawn or
 * searched, so an action added later counts from the next drawing. A name that matches no action
 * raises no error; the text simply stays away. Texts are stored untranslated and translated at
 * use, so a change of language needs a new drawing and no new list.
 */
export type HelpTopic = {
  /**
   * Has to be unique in the list: the help panel remembers open answers by this id, so two topics
   * that shared one would open and close together. It is also written to the page as data-id, by
   * which the browser test finds and clicks the entry "storage". The tests name further ids too,
   * such as "measure" and "import-pmtiles", so a renamed id has to be renamed there. It is neither
   * shown nor searched, so words that should be found belong in the question, the answer or the
   * keywords.
   */
  id: string;
  /**
   * The type is taken from helpCategories below, which works before that constant is declared
   * because a type has no order of execution. The value has to equal an entry there letter for
   * letter: the help panel makes its groups from that list and compares with ===, so a topic with
   * another category would be found by the search and still be drawn nowhere. For a new category,
   * add it there first, at the place where its heading should stand. It holds the untranslated
   * name; the heading is translated when it is drawn.
   */
  cat: (typeof helpCategories)[number];
  /**
   * The text of the button that opens the answer, and the first part of what the search looks
   * through. The literal is wrapped in markForTranslation where it is written, because
   * translateText later gets it from a variable, topic.q. The user's language is therefore not
   * settled here but at each drawing and each search. A changed wording also changes what can be
   * found: "free up" finds the topic on storage by its question, and by its keywords as well when
   * the page is in another language.
   */
  q: string;
  /**
   * The part of the answer that is shown whatever else the page can do. It has to make sense
   * alone, since each addition in `more` may be missing, and has to end as a complete sentence,
   * since additions follow after a single space. The whole answer lands in one paragraph as text,
   * so tags would be seen as typed and line breaks would not divide it. A statement that holds
   * just when some further action exists belongs in `more`, not here.
   */
  a: string;
  /** English search words, never translated. */
  keywords: string;
  /** The page action that the topic is about. Without it, the topic isn't shown. */
  needs?: string;
  /** What the answer adds once a further page action is there. */
  more?: { needs: string; a: string }[];
};

/** In the order of display. */
export const helpCategories = [
  markForTranslation('Getting started'),
  markForTranslation('Offline maps'),
  markForTranslation('GPS & location'),
  markForTranslation('Coordinates'),
  markForTranslation('Markers & measuring'),
  markForTranslation('Import & export'),
  markForTranslation('Team Sync'),
  markForTranslation('Troubleshooting'),
] as const;

/**
 * The order counts within a category: the panel filters this list and never sorts it. Topics of
 * one category needn't stand together. "share-map-qr" is written among the offline topics, but
 * appears under Import & export, and first there, because it comes before "export", "import" and
 * "poi-data". Topics may share a needed action: both entries on TAK servers name connectSyncTAK,
 * so they come and go together. The keywords carry words that users may type and the texts lack,
 * such as "tippecanoe" for "import-pmtiles"; a test expects that topic alone for it, so don't use
 * the word elsewhere.
 */
export const helpTopics: HelpTopic[] = [
  {
    id: 'move-map',
    cat: 'Getting started',
    q: markForTranslation('How do I move around the map?'),
    a: markForTranslation(
      'Drag with one finger to pan, pinch or scroll to zoom, and turn two fingers to rotate. Press and hold the map to hide the controls that lie over it; press and hold again to bring them back. To draw something, start with the Tools button; on a wide screen the tools stand at the right edge.',
    ),
    keywords: 'pan zoom rotate scroll pinch drag long press hide ui controls immersive full screen navigate',
  },
  {
    id: 'change-basemap',
    cat: 'Getting started',
    q: markForTranslation('How do I change the basemap?'),
    a: markForTranslation(
      'Open Map Layers and press the name of the current basemap. The basemaps stand there by category, each with a picture. Some providers want a key of your own: press “More maps with your own key…” below the list and enter it, and their maps join the list.',
    ),
    more: [
      {
        needs: 'openImageryCatalog',
        a: markForTranslation('The imagery catalog in Map Layers finds aerial and historic pictures by country.'),
      },
      {
        needs: 'toggleStyleTweak',
        a: markForTranslation(
          'Map Styling in the same panel highlights trails, water or roads, and stays on when you change the basemap.',
        ),
      },
    ],
    keywords: 'basemap base layer topo satellite imagery switch change map style tweaks',
  },
  {
    id: 'save-offline',
    cat: 'Offline maps',
    q: markForTranslation('How do I save a map area for offline use?'),
    a: markForTranslation(
      'Open Settings → Offline Maps → Select Area on Map. Drag the box over the area you need, choose the zoom levels and press Download Area. The map is saved as one PMTiles archive on this device. Do it while you have a good connection, before you leave coverage.',
    ),
    keywords: 'download offline save area pmtiles archive area saver box region',
  },
  {
    id: 'offline-allowed',
    cat: 'Offline maps',
    q: markForTranslation('Which maps can I download?'),
    a: markForTranslation(
      'Any basemap or overlay you have on the map, unless its provider forbids it: the app then says so and lets you choose another. Overlays that are switched on are saved together with the basemap. An archive that you have imported is on this device already.',
    ),
    more: [
      {
        needs: 'toggleOverlayCatalog',
        a: markForTranslation(
          'Overlays that a public server draws on request, such as the USFS trails and roads, can’t be saved: the app names them before and after the download.',
        ),
      },
      {
        needs: 'toggleSlopeAngle',
        a: markForTranslation('Slope, aspect and the grid need no download of their own: this device computes them.'),
      },
    ],
    keywords: 'download offline basemap overlay esri openstreetmap opentopomap save area cannot download',
  },
  {
    id: 'saved-area-missing',
    cat: 'Offline maps',
    q: markForTranslation('I downloaded an area but the map still looks the same'),
    a: markForTranslation(
      'A saved archive does not switch itself on. Open Menu → Map Data and press Use beside it, or choose it in Map Layers, at the end of the list of basemaps. Then switch the network off and look at the area, so that you know it works before you need it.',
    ),
    keywords: 'saved area missing disappeared not showing my maps offline switch verify',
  },
  {
    id: 'import-pmtiles',
    cat: 'Offline maps',
    q: markForTranslation('Can I import a .pmtiles or .mbtiles file I already have?'),
    a: markForTranslation(
      'Yes: Settings → Offline Maps → Import .pmtiles / .mbtiles File. Large files go to storage piece by piece, so they need little memory. An .mbtiles file is converted to PMTiles on the way, which takes a moment longer.',
    ),
    keywords: 'import pmtiles mbtiles protomaps openfreemap bbbike tippecanoe file archive convert',
  },
  {
    id: 'share-map-qr',
    cat: 'Import & export',
    needs: 'shareMapQR',
    q: markForTranslation('Can I share a saved map with someone without internet?'),
    a: markForTranslation(
      'Yes, from screen to camera. Open Menu → Saved Maps and press Share on the map; on the other device, press Scan in the same panel. A small map fits into one code, a larger one is shown as a series of codes that repeats until all are read. Items and their folders travel this way, map tiles do not: for those, send the saved map or an .mbtiles export as a file.',
    ),
    keywords: 'share qr code scan camera saved map send transfer offline friend teammate no internet',
  },
  {
    id: 'gps-not-locking',
    cat: 'GPS & location',
    needs: 'openLocationDiagnostics',
    q: markForTranslation("GPS won't lock, or says location is off"),
    a: markForTranslation(
      'Open Settings → Version → Location diagnostics. It shows whether the app may use your location and whether the location services of the device are on, and helps with both. Then go where you see much of the sky: without a network, the first fix can take minutes.',
    ),
    keywords: 'gps not working no fix location denied permission accuracy signal lock diagnostics',
  },
  {
    id: 'gps-background',
    cat: 'GPS & location',
    needs: 'toggleTrackFromMenu',
    q: markForTranslation('Does the app track me in the background?'),
    a: markForTranslation(
      'Only while you record a track or keep your team informed of your position in the field. The phone shows a notification for as long as that lasts. A recorded track is a map item like the others: it goes to your account if you are signed in, and to your team while you share the map. The map, your items and offline maps work without any location permission.',
    ),
    keywords:
      'background tracking privacy permission foreground battery location data record track allow all the time sar search rescue',
  },
  {
    id: 'gps-modes',
    cat: 'GPS & location',
    needs: 'toggleGPS',
    q: markForTranslation('What do the GPS button states mean?'),
    a: markForTranslation(
      'It cycles through three: off (no GPS button highlight), follow (the map re-centers on you) and heading-up (the map also turns with you). Tap the button to go to the next one. A further tap locks the map on your position; hold the button to switch GPS off.',
    ),
    keywords: 'gps button follow heading up north up modes cycle recenter rotate',
  },
  {
    id: 'coord-format',
    cat: 'Coordinates',
    q: markForTranslation('How do I change the coordinate format?'),
    a: markForTranslation(
      'Open Settings → Coordinates → Coordinate Format. You can choose decimal degrees (DD), degrees, minutes and seconds (DMS), degrees and decimal minutes (DDM), UTM or MGRS. Agree on one format with the people you work with before anybody reads out a position.',
    ),
    keywords: 'coordinate format dd dms ddm utm mgrs lat lon change units grid',
  },
  {
    id: 'coord-copy',
    cat: 'Coordinates',
    q: markForTranslation('How do I copy or share my current position?'),
    a: markForTranslation(
      'Move the map until the crosshair is on the place, and tap the coordinates over the map. They are copied in your coordinate format, ready to be pasted into a message.',
    ),
    more: [
      {
        needs: 'toggleUtmGrid',
        a: markForTranslation('To read positions off the map, switch on the UTM / MGRS grid in Map Layers.'),
      },
    ],
    keywords: 'copy coordinates share position clipboard send location grid overlay',
  },
  {
    id: 'drop-marker',
    cat: 'Markers & measuring',
    q: markForTranslation('How do I drop a marker or waypoint?'),
    a: markForTranslation(
      'Put the crosshair on the place by moving the map, and press Tools → Marker. On a computer you can also right-click the place and choose Marker.',
    ),
    more: [
      {
        needs: 'dropMarkerAtGPS',
        a: markForTranslation('To mark where you stand, open the menu beside the GPS button and press Marker at GPS.'),
      },
    ],
    keywords: 'marker waypoint drop add point pin place long press tools',
  },
  {
    id: 'measure',
    cat: 'Markers & measuring',
    needs: 'toggleMeasure',
    q: markForTranslation('How do I measure a distance or an area?'),
    a: markForTranslation(
      'Press Tools → Measure, choose Distance or Area, and tap the map from point to point. Profile in the same sheet shows the heights along your line. Range rings and bearing lines are among the tools as well, and stay on the map.',
    ),
    keywords: 'measure distance area profile elevation range ring bearing tools length',
  },
  {
    id: 'find-items',
    cat: 'Markers & measuring',
    q: markForTranslation('Where did my markers and tracks go?'),
    a: markForTranslation(
      'Everything you create lives under Items in the main bar: press Map Items. If something is not on the map, look whether it or its folder is hidden there. Map items, saved archives and the tile cache are stored apart, so clearing the tile cache deletes no items.',
    ),
    keywords: 'lost markers missing objects items folders find tracks list where saved',
  },
  {
    id: 'export',
    cat: 'Import & export',
    needs: 'exportMap',
    q: markForTranslation('How do I export my markers and tracks?'),
    a: markForTranslation(
      'Open Settings → Data and press Export beside the format you need. GeoJSON keeps the most and suits CalTopo and this app; GPX is for Garmin and other GPS devices, KML for Google Earth. CSV, for a spreadsheet, is in Map Items. Each file holds all your items; the menu of a single item exports that item alone.',
    ),
    keywords: 'export geojson gpx kml kmz csv garmin caltopo google earth backup save out',
  },
  {
    id: 'import',
    cat: 'Import & export',
    needs: 'importMap',
    q: markForTranslation('How do I import a GPX or KML file?'),
    a: markForTranslation(
      'Press Menu → Import Map and choose the file. The items of GPX, KML, KMZ and GeoJSON files and of map packages join those you have, and what is there already is not added twice. A .quarl file is a whole map: it goes to Menu → Saved Maps, where you load it.',
    ),
    keywords: 'import gpx kml kmz geojson load open file merge drag drop route waypoints',
  },
  {
    id: 'poi-data',
    cat: 'Import & export',
    needs: 'exportPoiData',
    q: markForTranslation('What is POI data, and how do I move it between devices?'),
    a: markForTranslation(
      'Points of interest are peaks, springs, trailheads, shelters and the like from OpenStreetMap, which this device keeps for offline use. Settings → Data → Export POI Data writes them into one file; Import POI Data on the other device adds what is missing there and overwrites nothing. A checksum in the file shows damage, and a damaged file is refused.',
    ),
    keywords: 'poi points of interest export import gather osm merge checksum peaks springs trailheads sar database',
  },
  {
    id: 'team-sync',
    cat: 'Team Sync',
    needs: 'openTeamSyncPanel',
    q: markForTranslation('What is Team Sync and how do I start one?'),
    a: markForTranslation(
      'Team Sync is a live map that a team shares: everybody sees the same items and where the others are. Open Menu → Team Sync; one person starts a session and gives its code to the others, who join with it. It works over the internet, or without it through a hub on the local network.',
    ),
    keywords: 'team sync chat share session code peers lan collaborate live position',
  },
  {
    id: 'tak-server',
    cat: 'Team Sync',
    needs: 'connectSyncTAK',
    q: markForTranslation('How do I connect to a TAK server?'),
    a: markForTranslation(
      'Open Menu → Team Sync, go to TAK server and enter the address of the relay in front of your server. Nothing is sent before you press Connect. From then on, people with ATAK, WinTAK or iTAK see you as a contact.',
    ),
    keywords: 'tak server atak wintak cot connect own self host team position contact military',
  },
  {
    id: 'tak-own-server',
    cat: 'Team Sync',
    needs: 'connectSyncTAK',
    q: markForTranslation('Can I run my own TAK server?'),
    a: markForTranslation(
      'Yes, on a small computer in your own network too. Enter its address under Menu → Team Sync → TAK server. This app connects to the relay in front of it, on port 8090. TAK clients connect on port 8089, with a connection package that they get from port 8446.',
    ),
    keywords: 'own tak server self host raspberry pi windows mac linux private offline 8090 8089 atak wintak itak',
  },
  {
    id: 'blank-map',
    cat: 'Troubleshooting',
    q: markForTranslation("The map is blank, gray, or won't load"),
    a: markForTranslation(
      'The basemaps come from the network. Without it you see the areas that you have saved, what you have looked at before and a coarse map of the world that comes with the app. So save the area you are going to: Settings → Offline Maps. If the map stays empty while you are online, choose another basemap in Map Layers: if that one loads, the service of the first has a problem.',
    ),
    keywords: 'blank gray map not loading tiles missing white empty black offline broken',
  },
  {
    id: 'storage',
    cat: 'Troubleshooting',
    q: markForTranslation('How do I free up storage?'),
    a: markForTranslation(
      'Saved maps take the most room: delete those you no longer need in Settings → Offline Maps. Menu → Clear Tile Cache removes the tiles that were kept because you looked at them online, and with them the views and overlays that you saved for offline use. Neither touches your map items.',
    ),
    keywords: 'storage full space delete clear cache remove archive size disk quota free up',
  },
];

/**
 * Builds the answer anew at each call: the main text, then those additions whose page action is
 * there, in the order written. For "change-basemap" with openImageryCatalog but without
 * toggleStyleTweak, that is the main text, a space and the sentence on the imagery catalog. Each
 * part is translated before the joining, because the parts were marked for translation one by one
 * and the joined text was not. Panel and search both use this function, so the search finds no
 * sentence that the reader wouldn't see: "aerial" finds that topic just while the catalog's action
 * exists.
 */
export const answerOf = ({ a, more = [] }: HelpTopic): string =>
  [a, ...more.filter(({ needs }) => findPageAction(needs)).map((part) => part.a)]
    .map((text) => translateText(text))
    .join(' ');

/** Those whose feature is part of this build. */
export const usefulTopics = (): HelpTopic[] => helpTopics.filter(({ needs }) => !needs || findPageAction(needs));

/** The topics that contain the query as it stands, in the language of the page or in the English search words. */
export function filterHelpTopics(topics: HelpTopic[], query: unknown): HelpTopic[] {
  // Null and undefined become '', as does a query of blanks, and every text includes '', so all
  // the given topics come back in their order. Both sides are folded, which makes "SHARE" find
  // what "share" finds. Blanks inside the query stay and count: "map share" finds nothing, though
  // "share-map-qr" has both words. The line breaks between question, answer and keywords keep the
  // last word of one from running into the first of the next. Needed actions of whole topics
  // aren't checked here; the panel passes usefulTopics() for that, while the tests search the full
  // list.
  const wanted = foldText(String(query ?? '').trim());
  return topics.filter((topic) =>
    foldText([translateText(topic.q), answerOf(topic), topic.keywords].join('\n')).includes(wanted),
  );
}
