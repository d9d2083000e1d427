import { expect, test } from 'vitest';
import { MemoryFile } from '../testing/archive-files';

test('writes reach the storage in runs of 4 MB, and only what continues is joined', async () => {
  const megabyte = 2 ** 20;
  const file = new MemoryFile();
  const stream = await file.createWritable();
  for (let count = 0; count < 5; count++) await stream.write(new Uint8Array(megabyte));
  await stream.write(new Uint8Array(0));
  await stream.write({ type: 'write', position: 5 * megabyte, data: new Uint8Array(9) });
  await stream.write({ type: 'write', position: 0, data: new Uint8Array(6 * megabyte) });
  await stream.close();
  expect(file.runs.map(({ position, bytes }) => [position, bytes.length])).toEqual([
    [0, 4 * megabyte],
    [4 * megabyte, megabyte + 9],
    [0, 6 * megabyte],
  ]);
  await expect(stream.write(new Uint8Array(1))).rejects.toThrow('write after close');
});
