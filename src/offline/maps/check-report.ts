/** Puts the check of a saved map into words that a user can copy into a support message. They are English, as the log is. */
import type { ArchiveCheckReport } from '../../archives/archive-check';
import type { RangeProbe } from '../../archives/byte-sources';
import { formatBytes } from '../../core/format-bytes';
import { formatNumber } from '../../core/i18n/locale-formatting';

/**
 * Each helper returns its own lines, or none when the report lacks its data, so a check that ended
 * early gives a shorter text and not one full of blanks. The verdict comes last in every case, and
 * a map without a name goes by its id.
 */
export function describeCheck(report: ArchiveCheckReport): string {
  const { ok, id, name = id, stage, detail } = report;
  const verdict = ok ? '✓ readable — this archive can be drawn' : `✗ FAILED at "${stage}": ${detail}`;
  return [
    name,
    ...describeStorage(report),
    ...describeRoute(report),
    ...describeLength(report),
    ...describeProbes(report),
    ...describeContent(report),
    '',
    verdict,
  ].join('\n');
}

/**
 * The keys are the values of readPath in the report; describeStorage falls back to the file entry
 * when it is undefined.
 */
const readPaths = {
  bridge: 'the plugin bridge (no HTTP)',
  http: 'HTTP byte ranges (/__quarlfs/)',
  file: 'a File snapshot',
};

/** Nothing is known of an archive without a record. */
function describeStorage({ storage, readPath = 'file', sizeOnDisk, recordedSize, sizeMatches }: ArchiveCheckReport) {
  if (!storage) return [];
  const found = sizeOnDisk == null ? 'unreadable' : formatBytes(sizeOnDisk);
  // A size that could not be read gets no verdict, as there is nothing to compare: the line then
  // says "unreadable (record says 4.0 KB)".
  const verdict = sizeOnDisk == null ? '' : sizeMatches ? ' ✓' : ' ✗ MISMATCH';
  // The verdict sits inside the brackets, so a missing or zero recorded size drops both.
  const recorded = recordedSize ? ` (record says ${formatBytes(recordedSize)}${verdict})` : '';
  return [
    `stored in: ${storage === 'native' ? 'native app storage (Android)' : 'browser storage (OPFS)'}`,
    `read through: ${readPaths[readPath]}`,
    `size on disk: ${found}${recorded}`,
  ];
}

/**
 * Present only when the check made a request by URL. The dashes stand in for undefined values,
 * while headers that are null or undefined read "(none)".
 */
function describeRoute(report: ArchiveCheckReport): string[] {
  const { url, status = '—', rangeHonoured, contentRange, acceptRanges, bytesReturned = '—', magic } = report;
  if (!url) return [];
  // The magic goes through JSON.stringify so that control characters from a damaged file are
  // escaped and can't break the line. A missing one shows as an empty pair of quotes with the
  // failure mark.
  return [
    '',
    `range read of ${url}`,
    `  HTTP ${status}   ${rangeHonoured ? '✓ 206 partial' : '✗ range NOT honoured'}`,
    `  Content-Range: ${contentRange ?? '(none)'}`,
    `  Accept-Ranges: ${acceptRanges ?? '(none)'}`,
    `  bytes returned: ${bytesReturned} (asked for 7)`,
    `  file magic: ${JSON.stringify(magic ?? '')}${magic === 'PMTiles' ? ' ✓' : ' ✗ not a PMTiles archive'}`,
  ];
}

/**
 * Sets the length that the archive declares against what is there. The header line stands by
 * itself and can appear without any length.
 */
function describeLength({ header, declaredBytes, shortBy, serverLength, sizeOnDisk }: ArchiveCheckReport): string[] {
  const lines: string[] = [];
  if (header) lines.push('', `header: zoom ${header.minZoom}–${header.maxZoom}, tile type ${header.tileType}`);
  // Without a declared length the served length is left out as well.
  if (!declaredBytes) return lines;
  const shortfall = shortBy ? `  ✗ SHORT BY ${formatBytes(shortBy)}` : '  ✓ all there';
  // Null or undefined means that no comparison was possible, which must stay distinct from 0, "all
  // there". With shortBy 1096 the line ends in "SHORT BY 1.1 KB".
  const verdict = shortBy == null ? ' (nothing to compare it to)' : shortfall;
  lines.push(`declared length: ${formatNumber(declaredBytes)} bytes${verdict}`);
  if (serverLength != null) {
    // A size on disk that is unknown is no disagreement. With 3072 on disk and 3000 served, the
    // warning quotes the 3,072.
    const disagrees = sizeOnDisk != null && sizeOnDisk !== serverLength;
    const warning = disagrees ? `  ✗ disagrees with the stat (${formatNumber(sizeOnDisk)})` : '';
    lines.push(`served length:   ${formatNumber(serverLength)} bytes${warning}`);
  }
  return lines;
}

function describeProbes({ metaProbe, tailProbe, leafProbe }: ArchiveCheckReport): string[] {
  const lines = [
    ...describeProbe('metadata:', metaProbe),
    ...describeProbe('last byte of the file:', tailProbe),
    ...describeProbe('leaf directory:', leafProbe),
  ];
  // The blank line is added only if at least one probe has something to say.
  return lines.length > 0 ? ['', ...lines] : [];
}

function describeProbe(label: string, probe: RangeProbe | undefined): string[] {
  if (!probe) return [];
  const first = `${label} ${probe.range}`;
  // A probe is either an error or an answer, and this test narrows the type: status and bytes can
  // be read only below it. An answer such as HTTP 416 is not an error in this sense and is printed
  // with its status.
  if ('error' in probe) return [first, `  ✗ the request failed outright: ${probe.error}`];
  const { status, bytes, contentRange, reason } = probe;
  const range = contentRange ? `   Content-Range: ${contentRange}` : '';
  return [first, `  HTTP ${status}   ${bytes} bytes${range}${reason ? `   reason: ${reason}` : ''}`];
}

/**
 * The layer count and the ids are separate values, so a vector map without ids still gets its
 * count, with no brackets after it.
 */
function describeContent(report: ArchiveCheckReport): string[] {
  const { isVector, vectorLayers = 0, vectorLayerIds = [], probeTile, probeTileBytes = 0 } = report;
  const ids = vectorLayerIds.length > 0 ? ` (${vectorLayerIds.join(', ')})` : '';
  return [
    ...(isVector ? [`vector layers: ${vectorLayers}${ids}`] : []),
    ...(probeTile ? [`tile probe ${probeTile}: ${formatNumber(probeTileBytes)} bytes`] : []),
  ];
}
