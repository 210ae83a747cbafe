import { proxiesByScheme } from './proxy';

/** Callers end what takes too long: a model or a stream may be silent for many minutes. */
const WITHOUT_TIMEOUTS = { headersTimeout: 0, bodyTimeout: 0 };

let installed: Promise<void> | undefined;
let insecure: ReturnType<typeof createInsecureDispatcher> | undefined;

/**
 * Sends every request of this process through the proxies that the environment names now, and
 * straight to the hosts that it leaves out. Fails when a proxy's address cannot be used; all
 * connections are direct then.
 */
export function installProxyDispatcher(): Promise<void> {
  return (installed = install());
}

/** Resolves when requests can be sent. The HTTP client loads with the first one. */
export async function dispatcherReady(): Promise<void> {
  // Whoever installs the dispatcher reports a proxy that cannot be used.
  await (installed ??= install()).catch(() => {});
}

/** One connection agent for all requests that accept any certificate. It knows no proxy. */
export function insecureDispatcher() {
  return (insecure ??= createInsecureDispatcher());
}

async function install(): Promise<void> {
  const { Agent, EnvHttpProxyAgent, setGlobalDispatcher } = await import('undici');
  setGlobalDispatcher(new Agent(WITHOUT_TIMEOUTS));
  setGlobalDispatcher(new EnvHttpProxyAgent({ ...WITHOUT_TIMEOUTS, ...proxiesByScheme() }));
}

async function createInsecureDispatcher() {
  const { Agent, Dispatcher1Wrapper } = await import('undici');
  const agent = new Agent({ ...WITHOUT_TIMEOUTS, connect: { rejectUnauthorized: false } });
  // The runtime's own fetch speaks to an agent of this package through its wrapper.
  return new Dispatcher1Wrapper(agent);
}
