import { wait } from '../../core/timing';

const limit = 5000; // ms

async function refuseAfterLimit(): Promise<never> {
  await wait(limit);
  throw new Error('no answer');
}

/** Fails when there is no answer in time: a broken device is where a report is wanted most. */
export const askInTime = async <Answer>(ask: () => Answer | Promise<Answer>): Promise<Answer> =>
  Promise.race([ask(), refuseAfterLimit()]);

/** Null for what can't be read. */
export const probe = <Answer>(ask: () => Answer | Promise<Answer>): Promise<Answer | null> =>
  askInTime(ask).catch(() => null);
