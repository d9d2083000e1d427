// The test files of one process share its modules: each gets new ones.
import { afterAll, vi } from 'vitest';

afterAll(() => vi.resetModules());
