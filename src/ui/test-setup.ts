// Window tests run beside all other checks, on machines that may have few processors.
vi.setConfig({ testTimeout: 30_000, hookTimeout: 30_000 });

// What loads when it is first asked for may then take seconds to come.
const { waitFor, waitUntil } = vi;
vi.waitFor = (check, options = 10_000) => waitFor(check, options);
vi.waitUntil = (check, options = 10_000) => waitUntil(check, options);
