import { vi } from 'vitest';

/** Waits until the check passes. The limit is for what never comes: a slow machine must not fail a test. */
export const eventually = <Result>(check: () => Result | Promise<Result>): Promise<Result> =>
  vi.waitFor(check, { timeout: 20_000 });
