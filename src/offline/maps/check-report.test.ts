/*
 * Pins the exact wording and line order of describeCheck by comparing whole reports. One report is
 * of a truncated map read over HTTP, with nearly every section filled; the other is of a readable
 * vector map with the route, header and probe sections left out. Both build a plain report object,
 * so no archive is read. A change to a label, to spacing or to rounding in the report therefore
 * has to be made here too.
 */
import { expect, test } from 'vitest';
import type { ArchiveCheckReport } from '../../archives/archive-check';
import { describeCheck } from './check-report';

// The three lengths differ on purpose: 4096 bytes recorded and declared, 3072 on disk and 3000
// served. Each comparison in the report then has its own mismatch to show.
test('a file that the device serves short is reported with all that was measured', () => {
  const report: ArchiveCheckReport = {
    ...{ id: 'a1', name: 'Ridge', ok: false, stage: 'truncated', detail: 'the file is 1.0 KB shorter' },
    ...{ storage: 'native', readPath: 'http', recordedSize: 4096, sizeOnDisk: 3072, sizeMatches: false },
    ...{ url: '/__quarlfs/a1', status: 206, rangeHonoured: true, contentRange: 'bytes 0-6/3000', acceptRanges: null },
    ...{ bytesReturned: 7, magic: 'PMTiles', serverLength: 3000 },
    ...{ header: { minZoom: 0, maxZoom: 9, tileType: 2 }, declaredBytes: 4096, shortBy: 1096 },
    metaProbe: { range: 'bytes=9-19', error: 'timeout' },
    tailProbe: {
      range: 'bytes=2999-2999',
      status: 416,
      bytes: 0,
      contentRange: 'bytes */3000',
      reason: 'past the end',
    },
  };
  // shortBy is 4096 - 3000 = 1096, printed as 1.1 KB. The served 3000 is also set against the 3072
  // on disk. The metadata probe has an error and no status, so it takes the other branch of
  // describeProbe.
  expect(describeCheck(report)).toBe(`Ridge
stored in: native app storage (Android)
read through: HTTP byte ranges (/__quarlfs/)
size on disk: 3.0 KB (record says 4.0 KB ✗ MISMATCH)

range read of /__quarlfs/a1
  HTTP 206   ✓ 206 partial
  Content-Range: bytes 0-6/3000
  Accept-Ranges: (none)
  bytes returned: 7 (asked for 7)
  file magic: "PMTiles" ✓

header: zoom 0–9, tile type 2
declared length: 4,096 bytes  ✗ SHORT BY 1.1 KB
served length:   3,000 bytes  ✗ disagrees with the stat (3,072)

metadata: bytes=9-19
  ✗ the request failed outright: timeout
last byte of the file: bytes=2999-2999
  HTTP 416   0 bytes   Content-Range: bytes */3000   reason: past the end

✗ FAILED at "truncated": the file is 1.0 KB shorter`);
});

// Without url, header and probes their sections vanish together with the blank lines that lead
// them. A shortBy of 0 means complete, unlike a missing one.
test('a readable vector map is reported with its layers', () => {
  const report: ArchiveCheckReport = {
    ...{ id: 'a1', name: 'Ridge', ok: true, storage: 'opfs', readPath: 'file' },
    ...{ recordedSize: 4096, sizeOnDisk: 4096, sizeMatches: true, declaredBytes: 4096, shortBy: 0 },
    ...{ isVector: true, vectorLayers: 2, vectorLayerIds: ['water', 'roads'] },
    ...{ probeTile: '0/0/0', probeTileBytes: 1234 },
  };
  expect(describeCheck(report)).toBe(`Ridge
stored in: browser storage (OPFS)
read through: a File snapshot
size on disk: 4.0 KB (record says 4.0 KB ✓)
declared length: 4,096 bytes  ✓ all there
vector layers: 2 (water, roads)
tile probe 0/0/0: 1,234 bytes

✓ readable — this archive can be drawn`);
});
