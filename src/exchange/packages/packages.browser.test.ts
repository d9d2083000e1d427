/*
 * Runs export and import of map packages in a real browser page, and checks the readers of KMZ,
 * CoT and manifests that they rest on. Most package tests build a zip file in memory, import it,
 * and then look at the object store, the archive list or the status banner. These stores outlast a
 * test, so map objects are removed before each one, while archives are counted against a number
 * taken beforehand. Dialogs are answered while the export or import is still pending, so its
 * promise is awaited only afterwards.
 */
import { BlobReader, BlobWriter, ZipReader, ZipWriter } from '@zip.js/zip.js';
import { beforeEach, expect, test, vi } from 'vitest';
import { listArchives } from '../../archives/archive-list';
import { type MapView, setCurrentMap } from '../../map/map-view';
import { removeObjects } from '../../objects/store/deletion';
import { addMapObjects } from '../../objects/store/local-changes';
import { mapObjects } from '../../objects/store/object-store';
import { loadMapItems } from '../../objects/store/persistence';
import { importPmtilesFile } from '../../offline/downloads/archive-import';
import { exportArchiveToMbtiles } from '../../offline/mbtiles/mbtiles';
import { answerDialog } from '../../testing/dialogs';
import { makeOddArchive } from '../../testing/odd-archive';
import { showPageFrame } from '../../testing/page-frame';
import { readKmz } from '../formats/kmz';
import { readCotPoints } from '../formats/read-cot';
import { listSavedMaps } from '../saved-maps/saved-maps';
import { exportMapPackage } from './export-package';
import { importMapPackage } from './import-package';
import { readPackageManifest, writePackageManifest } from './package-manifest';
import { packageEntryKind } from './package-zip';

const latlng = { lat: 47, lng: 11 };
const message = () => document.getElementById('qStatusBanner')?.textContent;

/**
 * Entries get the order of the object's keys, which matters where the first document of a KMZ file
 * counts. No manifest is added: a test that needs one passes it as a file.
 */
async function zipOf(files: Record<string, string | Blob>): Promise<Blob> {
  const zip = new ZipWriter(new BlobWriter(), { useWebWorkers: false });
  for (const [path, content] of Object.entries(files)) await zip.add(path, new BlobReader(new Blob([content])));
  return zip.close();
}

const gpx = (name: string, lat: number) =>
  `<gpx xmlns="http://www.topografix.com/GPX/1/1"><wpt lat="${lat}" lon="11"><name>${name}</name></wpt></gpx>`;

// Loading comes before removing, so that objects kept from an earlier test are in the store when
// it is emptied.
beforeEach(async () => {
  showPageFrame();
  await loadMapItems();
  await removeObjects([...mapObjects()]);
});

test('a package of the app has the map whole, and opens it without doubles', async () => {
  const files: Blob[] = [];
  // Keeps the exported file for the test. `push` returns the new length, so the first file gets
  // the URL `blob:1`. The click below does nothing, which keeps the browser from starting a
  // download.
  vi.spyOn(URL, 'createObjectURL').mockImplementation((file) => `blob:${files.push(file as Blob)}`);
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  const [camp] = addMapObjects([{ type: 'marker', name: 'Camp', latlng }]);
  const sent = exportMapPackage();
  await answerDialog('Map items only (small)');
  await sent;

  const entries = await new ZipReader(new BlobReader(files[0]), { useWebWorkers: false }).getEntries();
  expect(entries.map(({ filename }) => filename)).toEqual([
    'MANIFEST/manifest.xml',
    'quarlith/map.quarl',
    'objects.kml',
  ]);
  // With the marker gone, what the store holds after the import can have come from the package
  // alone. That it has the same id shows that the object itself was restored, not a copy of it.
  await removeObjects([camp]);
  const opened = importMapPackage(files[0]);
  await answerDialog('ok', 'Load "');
  await opened;
  expect(mapObjects()).toEqual([expect.objectContaining({ id: camp.id, name: 'Camp', latlng })]);
  expect((await listSavedMaps()).at(-1)).toMatchObject({ objectCount: 1 });
});

test('offline maps that are elsewhere or too large for a package are left out, which is told', async () => {
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(() => {});
  const send = async () => {
    const sent = exportMapPackage();
    await answerDialog('Map items + offline maps for this area');
    await sent;
    return message();
  };
  expect(await send()).toContain('No offline maps cover this area');

  // The view has just what the export asks of a map: two degrees each way, with `latlng` in the
  // middle.
  const bounds = { getSouth: () => 46, getNorth: () => 48, getWest: () => 10, getEast: () => 12 };
  const view = { getBounds: () => bounds, getCenter: () => latlng, getZoom: () => 9, getSource() {}, getLayer() {} };
  setCurrentMap(view as unknown as MapView);
  const world = await (await fetch('/data/world.pmtiles')).blob();
  for (const _ of [1, 2]) await importPmtilesFile(new File([world], 'world.pmtiles'));
  // Taken before the spy replaces it, as the mock calls it to get the real file. Otherwise the
  // mock would call itself without end.
  const { getFile } = FileSystemFileHandle.prototype;
  vi.spyOn(FileSystemFileHandle.prototype, 'getFile').mockImplementation(async function (this: FileSystemFileHandle) {
    // The file claims 500 MB without having them. One such map still fits into a package and the
    // second no longer does, hence one included and one too large.
    return Object.defineProperty(await getFile.call(this), 'size', { value: 500 * 1024 * 1024 });
  });
  expect(await send()).toBe('Map package ready · 0 items · 1 offline map · 1 too large to include');
});

test('an offline map that is there already is not added again, but one that differs is', async () => {
  const world = await (await fetch('/data/world.pmtiles')).blob();
  // Swaps the last byte for a letter. Both variants have the same length and name, so neither of
  // these can tell them apart: the content has to.
  const ending = (letter: string) => new Blob([world.slice(0, -1), letter]);
  const open = async (map: Blob) => {
    await importMapPackage(await zipOf({ 'tiles/World.pmtiles': map }));
    return message();
  };
  const before = (await listArchives()).length;
  expect(await open(ending('x'))).toBe('Imported 1 offline map');
  expect(await open(ending('x'))).toBe('1 offline map was saved already');
  expect(await open(ending('y'))).toBe('Imported 1 offline map');
  expect(await listArchives()).toHaveLength(before + 2);
});

test('an MBTiles file that was converted before is not added again', async () => {
  // The archive that the MBTiles file is made from is there before counting starts. The first
  // import still adds a map, as the converted file is not taken for its source; the second finds
  // the map added by the first.
  const { id } = await importPmtilesFile(new File([await makeOddArchive()], 'one.pmtiles'));
  const map = (await exportArchiveToMbtiles(id)).blob;
  const before = (await listArchives()).length;
  for (const outcome of ['Imported 1 offline map', '1 offline map was saved already']) {
    await importMapPackage(await zipOf({ 'tiles/One.mbtiles': map }));
    expect(message()).toBe(outcome);
  }
  expect(await listArchives()).toHaveLength(before + 1);
});

test('other zip files are read as what they hold, and what can’t be read is told', async () => {
  // Without a manifest each entry is tried by its ending, in capitals or not. The broken
  // `map.quarl` is the one file reported; `c.txt` is no map data and isn't counted as a failure.
  await importMapPackage(await zipOf({ 'a.gpx': gpx('A', 1), 'b/b.GPX': gpx('B', 2), 'map.quarl': '{', 'c.txt': '' }));
  expect(mapObjects().map(({ name }) => name)).toEqual(['A', 'B']);
  expect(message()).toBe('Imported 2 items. 1 file of the package could not be read completely.');
  await expect(importMapPackage(await zipOf({ 'c.txt': '' }))).rejects.toThrow('No map data found in this .zip');
  // A zip file ends with a record of 22 bytes that leads to its directory. Cutting 30 bytes
  // removes it, so the entries can't be found.
  const torn = (await zipOf({ 'a.gpx': gpx('A', 1) })).slice(0, -30);
  await expect(importMapPackage(torn)).rejects.toThrow('This file is damaged or incomplete');
});

const kml = (content: string) => `<kml><Document>${content}</Document></kml>`;
const placemark = (name: string) =>
  `<Placemark><name>${name}</name><Point><coordinates>11,47</coordinates></Point></Placemark>`;
const link = (path: string) => `<NetworkLink><Link><href>${path}</href></Link></NetworkLink>`;

test('a KMZ file gives the documents that its first one leads to, each once', async () => {
  // The links go in circles: `doc.kml` leads to both layers, these lead to each other, and one
  // leads back. Paths count from the folder of the linking document, `%20` stands for a space, and
  // `#top` doesn't make another document.
  const files = {
    'doc.kml': kml(link('layers/a%20b.kml') + link('layers/c.kml')),
    'layers/a b.kml': kml(placemark('A') + link('c.kml') + link('../doc.kml')),
    'layers/c.kml': kml(placemark('C') + link('./a%20b.kml#top')),
  };
  const read = async (more: Record<string, string>) => {
    const { items, isPartial } = await readKmz(await zipOf({ ...files, ...more }));
    return [items.map(({ name }) => name), isPartial];
  };
  expect(await read({})).toEqual([['A', 'C'], false]);
  // A document that no link leads to adds nothing, and leaving it out doesn't make the result
  // partial. In the next case a link leads out of the file, and that does.
  expect(await read({ 'style/style.kml': kml('<Style/>') })).toEqual([['A', 'C'], false]);
  expect(await read({ 'layers/c.kml': kml(link('https://example.org/x.kml')) })).toEqual([['A'], true]);
});

test('the documents of a KMZ file have one limit together, and a damaged one says so', async () => {
  // The two documents have 90 and 116 characters, 206 together. Each is below the limit of 200, so
  // the failure shows that they are added up; 300 has room for both.
  const layers = await zipOf({ 'doc.kml': kml(link('a.kml')), 'a.kml': kml(placemark('A')) });
  await expect(readKmz(layers, 200)).rejects.toThrow('a part of it takes up more than');
  await expect(readKmz(layers, 300)).resolves.toMatchObject({ items: [{ name: 'A' }] });
  const bytes = new Uint8Array(await (await zipOf({ 'doc.kml': kml(placemark('A')) })).arrayBuffer());
  // Overwrites 20 bytes of the entry itself, while the directory at the end still lists it. The
  // damage thus shows when the entry is read, not when the file is opened.
  bytes.fill(0, 50, 70);
  await expect(readKmz(new Blob([bytes]))).rejects.toThrow('This file is damaged or incomplete');
});

test('a manifest decides what is read', async () => {
  // One entry is to be ignored and has a child element, the other has an escaped path. The
  // manifest's own path below differs in case from the one the app writes, and is found all the
  // same.
  const manifest = `<MissionPackageManifest version="2"><Contents>
    <Content ignore="true" zipEntry="no.cot"><Parameter name="x" value="y"/></Content>
    <Content zipEntry="a &amp; b.gpx"/></Contents></MissionPackageManifest>`;
  const files = {
    'manifest/MANIFEST.xml': manifest,
    'a & b.gpx': gpx('A', 1),
    'no.cot': '',
    'unlisted.gpx': gpx('B', 2),
  };
  await importMapPackage(await zipOf(files));
  expect(mapObjects().map(({ name }) => name)).toEqual(['A']);

  // Quotes, angle brackets and an ampersand would break the XML if they were written as they are,
  // so this covers both escaping and its reversal.
  const written = { uid: 'u', name: `"Tom's" <map>`, entries: ['tiles/a&b.pmtiles', 'objects.kml'] };
  expect(readPackageManifest(writePackageManifest(written))).toEqual(written);
});

test('entries are told by their endings', () => {
  // `kml` has no dot, so it is a name and not an ending. XML files count as CoT, except in the
  // manifest's folder.
  const paths = ['A.QUARL', 'x/y.mbtiles', 'uid/uid.xml', 'MANIFEST/manifest.xml', 'kml', 'photo.jpg'];
  expect(paths.map(packageEntryKind)).toEqual(['quarl', 'mbtiles', 'cot', undefined, undefined, undefined]);
});

test('CoT events with a place become markers', () => {
  const event = (point: string, detail = '') =>
    `<event type="a-f-G"><point ${point}/><detail>${detail}</detail></event>`;
  // Colors are signed 32-bit numbers: -65536 is the bits ff ff 00 00, opaque red, which becomes
  // `#ff0000`.
  const detail = '<contact callsign="Tom &amp; Jo"/><color argb="-65536"/><remarks> By the lake </remarks>';
  // Three of the five events have no usable place: one is at 0,0, one has a latitude beyond 90,
  // and one has no point. The last event has no callsign, so its type becomes the name.
  const text = `<?xml version="1.0"?>${event('lat="47" lon="11"', detail)}${event('lat="0" lon="0.0"')}
    ${event('lat="91" lon="1"')}<event/>${event('lat="-1.5" lon="2"')}`;
  expect(readCotPoints(text).items).toEqual([
    { type: 'marker', latlng, name: 'Tom & Jo', desc: 'By the lake', color: '#ff0000' },
    { type: 'marker', latlng: { lat: -1.5, lng: 2 }, name: 'a-f-G', desc: '', color: '#ef4444' },
  ]);
  // The text breaks off within an event. Those before it are kept, and the result is marked as
  // partial.
  expect(readCotPoints(`<events>${text}<event><point`)).toEqual({ ...readCotPoints(text), isPartial: true });
});

test('drawings of TAK devices keep their outline and look, and nothing by which their links would change them', () => {
  const event = (type: string, detail: string) =>
    `<event uid="u-1" type="${type}" how="h-g-i-g-o"><point lat="47" lon="11"/><detail><contact callsign="North"/>${detail}</detail></event>`;
  const corners = ['47,11', '47,11.2', '47.1,11.2'].map((point) => `<link point="${point}"/>`).join('');
  // The fill 1711341312 is 66 00 ff 00 in hexadecimal: opacity 0x66 of 0xff, so 102 / 255 = 0.4.
  // Its green is dropped, as the object takes the one color of its stroke.
  const look = '<strokeColor value="-65536"/><strokeWeight value="4"/><fillColor value="1711341312"/>';
  const circle = '<shape><ellipse major="500" minor="500"/></shape>';
  const outline = [latlng, { lat: 47, lng: 11.2 }, { lat: 47.1, lng: 11.2 }];
  // The fourth link repeats the first corner to close the shape, and the polygon has it once.
  // `toEqual` also refuses further fields, so the uid of the event must not be passed on.
  expect(readCotPoints(event('u-d-f', `${corners}<link point="47,11"/>${look}`))).toEqual({
    isPartial: false,
    items: [
      { type: 'polygon', latlngs: outline, name: 'North', desc: '', color: '#ff0000', thickness: 4, fillOpacity: 0.4 },
    ],
  });
  expect(readCotPoints(event('b-m-r', corners)).items).toMatchObject([{ type: 'line', latlngs: outline }]);
  expect(readCotPoints(event('u-d-c-c', circle)).items).toMatchObject([{ type: 'buffer', bufferRadius: 500 }]);
  // Without an outline, what was an area is a marker.
  expect(readCotPoints(event('u-d-f', ''))).toMatchObject({ items: [{ type: 'marker', latlng }], isPartial: true });
});
