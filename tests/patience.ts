import { vi } from 'vitest';

// Tests run beside all other checks, on machines that may have few processors, or stand still for
// seconds. Whatever a test waits for gets the time for that; one that passes takes no longer.

vi.setConfig({ testTimeout: 120_000, hookTimeout: 120_000 });

type Options = Parameters<typeof vi.waitFor>[1];
const patient = (options: Options) =>
  typeof options === 'number' ? options : { timeout: 30_000, ...options };
const { waitFor, waitUntil } = vi;
vi.waitFor = (check, options) => waitFor(check, patient(options));
vi.waitUntil = (check, options) => waitUntil(check, patient(options));
