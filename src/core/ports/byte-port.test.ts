import { expect, test, vi } from 'vitest';
import { createSerialPort } from '../../testing/serial-port';
import { isTakenPort } from './byte-port';
import { createWebSerialPort } from './serial-ports';

test('what is written reaches the device in order, and a port that was written to can be closed', async () => {
  const { port, written } = createSerialPort();
  const link = createWebSerialPort({ port, baudRate: 57_600 });
  await expect(link.write(new Uint8Array([0]))).rejects.toThrow('not open');
  await link.open();
  await Promise.all([link.write(new Uint8Array([1, 2])), link.write(new Uint8Array([3]))]);
  expect(written).toEqual([1, 2, 3]);
  await link.close();
  expect(port.readable).toBeNull();
  await expect(link.write(new Uint8Array([4]))).rejects.toThrow('closed');
});

test('who opens a port takes it from the one before, who is told; a search leaves it', async () => {
  const { port, send } = createSerialPort();
  const [receiver, drone, radio] = [0, 1, 2].map(() => {
    const link = createWebSerialPort({ port, baudRate: 57_600 });
    const [take, fail] = [vi.fn(), vi.fn()];
    link.onData(take);
    link.onError(fail);
    return { link, take, fail };
  });
  await receiver.link.open();
  // The radio wants it while the drone still waits for the receiver to leave.
  const opening = drone.link.open().catch((error) => error);
  await radio.link.open();
  expect((await opening).message).toContain('disconnected while it was connecting');
  for (const { fail } of [receiver, drone])
    expect(fail.mock.calls.map(([error]) => isTakenPort(error))).toEqual([true]);
  send('!');
  await vi.waitFor(() => expect(radio.take).toHaveBeenCalledExactlyOnceWith(new Uint8Array([33])));
  expect(receiver.take).not.toHaveBeenCalled();

  const search = () => createWebSerialPort({ port, baudRate: 9600, isPolite: true });
  await expect(search().open()).rejects.toSatisfy(isTakenPort);
  await radio.link.close();
  await search().open();
});
