import { expect, test, vi } from 'vitest';
import { setHost } from '../core/host';
import { fakeShellFiles } from '../testing/shell-files';
import { saveOrShareExport, saveOrShareFile } from './save-file';

const file = new Blob(['{}'], { type: 'application/json' });
const uri = 'file:///EXTERNAL/Exports/map.json';

test.each([
  ['shared', undefined, { method: 'share', uri }],
  ['dismissed', 'Share canceled', { method: 'cancelled', uri }],
  ['refused', 'Sharing failed', { method: 'error', uri, error: 'Sharing failed' }],
])('in a native shell a file that is %s stays on the disk', async (_, failure, expected) => {
  const { plugin, files } = fakeShellFiles();
  const share = vi.fn(async () => {
    if (failure) throw new Error(failure);
  });
  setHost({ kind: 'android', files: plugin, share: { share } });
  expect(await saveOrShareFile(file, 'map.json')).toEqual(expected);
  expect(share).toHaveBeenCalledWith({
    title: 'map.json',
    text: 'map.json',
    url: uri,
    dialogTitle: 'Save to Files or share',
  });
  expect([...files.keys()]).toEqual(['EXTERNAL/Exports/map.json']);
});

test('a phone’s browser shares the file, and downloads it when that is dismissed; a desktop downloads it', async () => {
  const downloads: string[] = [];
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    downloads.push(this.download);
  });
  const share = vi.fn(async (_data: ShareData) => {});
  vi.stubGlobal('navigator', { userAgentData: { mobile: true }, canShare: () => true, share });
  expect(await saveOrShareFile(file, 'map.json')).toEqual({ method: 'share' });
  expect(share.mock.calls[0][0].files?.[0]).toMatchObject({ name: 'map.json', type: 'application/json' });
  share.mockRejectedValue(new Error('dismissed'));
  expect(await saveOrShareFile(file, 'again.json')).toEqual({ method: 'download' });
  vi.stubGlobal('navigator', { userAgentData: { mobile: false }, canShare: () => true, share });
  expect(await saveOrShareFile(file, 'desk.json')).toEqual({ method: 'download' });
  expect(downloads).toEqual(['again.json', 'desk.json']);
});

test('an export that fails is reported', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { plugin } = fakeShellFiles();
  plugin.writeFile = async () => {
    throw new Error('disk full');
  };
  setHost({ kind: 'android', files: plugin, share: { share: async () => {} } });
  await saveOrShareExport('text', 'map.gpx', 'application/gpx+xml');
  expect(document.getElementById('qStatusBanner')?.textContent).toBe('Export failed: disk full');
});
