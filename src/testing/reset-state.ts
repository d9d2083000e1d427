import { afterEach, beforeAll, vi } from 'vitest';
import { keepConnections } from '../core/hook';
import { resetModuleState } from '../core/module-state';

beforeAll(keepConnections);

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  resetModuleState();
});
