/** Finds the picture for an icon that a style names: Maki's or Temaki's of the same name, or the look-alike below. */
import { existsSync, readFileSync } from 'node:fs';

/**
 * Turns an icon name into the text of an SVG file. `readPicture` cuts off the name's group, lists
 * the places where a picture may be, and returns the first file that exists. The table of
 * look-alikes comes first, so an entry there wins over a picture of the same name in any folder.
 */
const packages = new URL('../node_modules/', import.meta.url);
const folders = {
  maki: new URL('@mapbox/maki/icons/', packages),
  temaki: new URL('@rapideditor/temaki/icons/', packages),
  drawn: new URL('drawn/', import.meta.url),
};

/**
 * Keys are icon names without their group; values are a key of `folders`, a slash and a file name
 * without `.svg`.
 */
const lookAlikes = {
  artwork: 'temaki/sculpture',
  beauty: 'temaki/lipstick',
  beergarden: 'maki/beer',
  beverages: 'temaki/bottles',
  books: 'temaki/book_store',
  butcher: 'temaki/cleaver',
  chalet: 'temaki/cabin',
  chemist: 'temaki/detergent_bottle',
  clothes: 'maki/clothing-store',
  community: 'drawn/people',
  dharma_wheel: 'maki/religious-buddhist',
  do_it_yourself: 'temaki/tools',
  dog: 'maki/dog-park',
  doityourself: 'temaki/tools',
  dry_cleaning: 'temaki/clothes_hanger',
  drycleaning: 'temaki/clothes_hanger',
  fuel_pump: 'maki/fuel',
  garden_center: 'maki/garden-centre',
  greengrocer: 'maki/grocery',
  huntingstand: 'temaki/hunting_blind',
  hydrant: 'temaki/fire_hydrant',
  icerink: 'temaki/ice_skating',
  khanda: 'temaki/sikhism',
  kiosk: 'maki/commercial',
  latin_cross: 'maki/religious-christian',
  marketplace: 'drawn/market_stall',
  newsagent: 'drawn/newspaper',
  newspaper: 'drawn/newspaper',
  nursinghome: 'temaki/social_facility',
  om: 'temaki/hinduism',
  outdoor: 'temaki/tents',
  person_kneeling_and_praying: 'maki/place-of-worship',
  pill: 'temaki/pharmacy',
  pint_glass: 'maki/beer',
  postbox: 'temaki/post_box',
  restrooms: 'maki/toilet',
  ring: 'maki/jewelry-store',
  rocking_horse: 'temaki/spring_rider',
  scissors_and_comb: 'temaki/beauty_salon',
  shoes: 'maki/shoe',
  shrine: 'drawn/shrine',
  sports: 'maki/basketball',
  star_and_crescent: 'maki/religious-muslim',
  star_of_david: 'maki/religious-jewish',
  stationery: 'drawn/pencil',
  surveillance: 'temaki/security_camera',
  theater: 'maki/theatre',
  toys: 'temaki/spring_rider',
  travel_agent: 'maki/suitcase',
  tube_and_toothbrush: 'temaki/detergent_bottle',
  vendingmachine: 'temaki/vending_machine',
  video: 'temaki/movie_rental',
  waterpark: 'temaki/slide2',
  yin_yang: 'temaki/taoism',
  // Markings on streets point upwards: the styles turn them along the line.
  arrow: 'drawn/oneway',
  oneway: 'drawn/oneway',
};

/** `icon` is a name such as "icon-town_hall" or "pattern-striped". */
export function readPicture(icon) {
  // Cuts at the first hyphen only, so later ones stay in the name; without a hyphen, `indexOf`
  // gives -1 and the whole name is kept.
  const subject = icon.slice(icon.indexOf('-') + 1);
  // Maki's file names have hyphens where the others keep underscores: "icon-town_hall" is tried as
  // `maki/town-hall`, then `temaki/town_hall`. Names without a look-alike start the list with
  // undefined, which the filter below drops.
  const candidates = [
    lookAlikes[subject],
    `maki/${subject.replaceAll('_', '-')}`,
    `temaki/${subject}`,
    `drawn/${subject}`,
  ];
  for (const candidate of candidates.filter(Boolean)) {
    const [folder, name] = candidate.split('/');
    const file = new URL(`${name}.svg`, folders[folder]);
    // `drawDistanceField` nests this text in another SVG, and XML allows a declaration only at the
    // very start of a document.
    if (existsSync(file)) return readFileSync(file, 'utf8').replace(/<\?xml.*?\?>/, '');
  }
  // Ends the run, since a style would otherwise name an icon that its sheet lacks.
  throw new Error(`There is no picture for ${icon}`);
}
