import { createLogger } from '../core/logger';
import { proxiesByScheme } from './proxy';

const logger = createLogger('network');

/** Callers end what takes too long: a model or a stream may be silent for many minutes. */
const WITHOUT_TIMEOUTS = { headersTimeout: 0, bodyTimeout: 0 };

let installed: Promise<void> | undefined;
let insecure: ReturnType<typeof createInsecureDispatcher> | undefined;

/**
 * Sends every request of this process through the proxies that the environment names now, and
 * straight to the hosts that it leaves out.
 */
export function installProxyDispatcher(): Promise<void> {
  return (installed = install());
}

/** Resolves when requests can be sent. The HTTP client loads with the first one. */
export function dispatcherReady(): Promise<void> {
  return (installed ??= install());
}

/** One connection agent for all requests that accept any certificate. It knows no proxy. */
export function insecureDispatcher() {
  return (insecure ??= createInsecureDispatcher());
}

async function install(): Promise<void> {
  const { Agent, EnvHttpProxyAgent, setGlobalDispatcher } = await import('undici');
  try {
    setGlobalDispatcher(new EnvHttpProxyAgent({ ...WITHOUT_TIMEOUTS, ...proxiesByScheme() }));
  } catch (error) {
    logger.warn('Could not install the proxy dispatcher', { error });
    setGlobalDispatcher(new Agent(WITHOUT_TIMEOUTS));
  }
}

async function createInsecureDispatcher() {
  const { Agent, Dispatcher1Wrapper } = await import('undici');
  const agent = new Agent({ ...WITHOUT_TIMEOUTS, connect: { rejectUnauthorized: false } });
  // The runtime's own fetch speaks to an agent of this package through its wrapper.
  return new Dispatcher1Wrapper(agent);
}
