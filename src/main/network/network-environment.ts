import { desktop } from '../../desktop/desktop';
import { createLogger } from '../core/logger';
import { installProxyDispatcher } from '#node/network/http-dispatcher';
import { configuredProxy, describeProxy, ensureLocalBypass, useProxy } from '#node/network/proxy';
import { adoptSystemCertificates } from '#node/network/system-certificates';

const logger = createLogger('network');

/**
 * Makes this process, and the programs that it starts, use the network as the system does: with
 * its root certificates and its proxy. `probeUrl` is the address whose way the system is asked for.
 */
export async function configureNetworkEnvironment(
  probeUrl: string,
): Promise<{ proxy: string | null; certificates: number }> {
  const [certificates, proxy] = await Promise.all([
    adoptSystemCertificates(),
    adoptSystemProxy(probeUrl),
  ]);
  if (proxy) {
    await installProxyDispatcher().catch((error: unknown) =>
      logger.warn('Could not install the proxy dispatcher', { error }),
    );
  }
  logger.info('Network environment configured', {
    proxy: proxy ? describeProxy(proxy) : 'direct',
    systemCertificatesAdopted: certificates,
  });
  return { proxy, certificates };
}

/** The proxy in force. One that only the system knows is put into the environment. */
export async function adoptSystemProxy(probeUrl: string): Promise<string | null> {
  ensureLocalBypass();
  const configured = configuredProxy();
  if (configured) {
    logger.info('Using proxy from the environment', { proxy: describeProxy(configured) });
    return configured;
  }
  let proxy: string | undefined;
  try {
    proxy = await desktop().network.proxyFor(probeUrl);
  } catch (error) {
    logger.warn('Could not resolve the system proxy', { error, probeUrl });
    return null;
  }
  if (!proxy) {
    logger.info('Direct connection — no system proxy in force', { probeUrl });
    return null;
  }
  useProxy(proxy);
  logger.info('Using the proxy of the system', { proxy: describeProxy(proxy), probeUrl });
  return proxy;
}
