// Window tests run beside all other checks, on machines that may have few processors.
vi.setConfig({ testTimeout: 30_000, hookTimeout: 30_000 });
