import { afterEach, vi } from 'vitest';
import { resetModuleState } from '../core/module-state';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  resetModuleState();
});
