/*
 * Tests how proxy settings take effect, from the environment variables down to real requests. A
 * small local proxy logs what reaches it, and that log tells which requests went through it and
 * which went straight out. The fake desktop plays the system that is asked for its proxy. The
 * variables and the installed dispatcher belong to the whole process, so each test starts from
 * cleared variables and sets its own.
 */
import { createServer, type AddressInfo } from 'node:net';

import { beforeEach, expect, test, vi } from 'vitest';

import { startLoggingProxy } from '../../../tests/peers/logging-proxy';
import { installDesktop } from '../../desktop/desktop';
import { createFakeDesktop } from '../../desktop/fake-desktop';
import { useTemporaryDataFolder } from '../core/data-folder.fixture';
import { logBuffer } from '../core/log-buffer';
import { adoptSystemProxy, configureNetworkEnvironment } from './network-environment';
import { describeNetworkFailure } from '#node/network/network-failure';
import { orvaneFetch, outboundFetch } from '#node/network/outbound-fetch';

const CLOUD = 'https://cloud.test/';
const PROXY_VARS = ['HTTPS_PROXY', 'https_proxy', 'HTTP_PROXY', 'http_proxy'];

useTemporaryDataFolder();
const desktop = createFakeDesktop();
installDesktop(desktop);

beforeEach(() => {
  // Undefined removes a variable, so a proxy set on the machine that runs the tests has no
  // influence.
  for (const name of [...PROXY_VARS, 'NO_PROXY', 'no_proxy']) vi.stubEnv(name, undefined);
});

test('outside calls go through the proxy of the environment, loopback calls do not', async () => {
  const proxy = await startLoggingProxy();
  // Answers as soon as somebody connects, without reading the request. No length is given, so the
  // end of the connection marks the end of the body.
  const local = createServer((socket) =>
    socket.end('HTTP/1.1 200 OK\r\nconnection: close\r\n\r\nlocal'),
  );
  await new Promise<void>((resolve) => local.listen(0, '127.0.0.1', resolve));
  const { port } = local.address() as AddressInfo;
  // The login has to be kept in the proxy that is used, but must not show up in the log.
  const withLogin = proxy.url.replace('//', '//ada:hunter2@');
  // Only this variable is set, yet the plain http address below must go through the proxy as well.
  vi.stubEnv('HTTPS_PROXY', withLogin);

  const { proxy: inForce } = await configureNetworkEnvironment(CLOUD);
  expect(inForce).toBe(withLogin);
  const texts = [`http://127.0.0.1:${port}/`, `http://localhost:${port}/`, 'http://outside.test/a'];
  const answers = texts.map(async (url) => (await orvaneFetch(url)).text());
  expect(await Promise.all(answers)).toEqual(['local', 'local', 'through the proxy']);
  // An https address needs a tunnel, which is asked for with CONNECT. When that fails, the failure
  // has to be told as one of the proxy, not of the host.
  const refused = await orvaneFetch('https://outside.test/').catch(describeNetworkFailure);
  expect(refused).toMatchObject({ code: 'proxy' });
  // The two loopback calls are missing here, which proves that they went direct. The order is
  // fixed, because the https call starts after the others have ended.
  expect(proxy.requests).toEqual(['GET http://outside.test/a', 'CONNECT outside.test:443']);

  const log = JSON.stringify(logBuffer.all());
  expect(log).toContain(proxy.url);
  expect(log).not.toMatch(/ada|hunter2/);
  proxy.stop();
  local.close();
});

test('a request that accepts any certificate goes straight to its host', async () => {
  const proxy = await startLoggingProxy();
  // Tests the lower-case name and an address without a scheme. Both must still work, even for an
  // https request.
  vi.stubEnv('http_proxy', proxy.url.replace('http://', ''));
  await configureNetworkEnvironment(CLOUD);
  // Names under `.invalid` never resolve, so both requests fail and their errors are dropped. What
  // counts is that only the second one reached the proxy.
  await outboundFetch('https://outside.invalid/', {}, { allowInsecureTls: true }).catch(() => {});
  await outboundFetch('https://outside.invalid/').catch(() => {});
  expect(proxy.requests).toEqual(['CONNECT outside.invalid:443']);
  proxy.stop();
});

test('a proxy that cannot be used leaves direct connections', async () => {
  // The proxy dispatcher does not accept this scheme, so a plain agent is installed in its place.
  vi.stubEnv('HTTPS_PROXY', 'ftp://proxy.test');
  await configureNetworkEnvironment(CLOUD);
  expect(logBuffer.all()).toContainEqual(
    expect.objectContaining({ message: 'Could not install the proxy dispatcher' }),
  );
  // A `dns` failure shows that the name was looked up from here, hence without a proxy.
  const failure = await orvaneFetch('http://outside.invalid/').catch(describeNetworkFailure);
  expect(failure).toMatchObject({ code: 'dns' });
});

test('everything that is started later inherits the proxy of the system', async () => {
  const proxyFor = vi.spyOn(desktop.network, 'proxyFor').mockResolvedValue('http://proxy.test:80');
  vi.stubEnv('NO_PROXY', 'company.test, localhost');
  expect(await adoptSystemProxy(CLOUD)).toBe('http://proxy.test:80');
  expect(proxyFor).toHaveBeenCalledExactlyOnceWith(CLOUD);
  for (const name of PROXY_VARS) expect(process.env[name]).toBe('http://proxy.test:80');
  for (const name of ['NO_PROXY', 'no_proxy']) {
    // The user's own entries stay in front and lose their spaces. `localhost` is there already, so
    // it is not added a second time.
    expect(process.env[name]).toBe('company.test,localhost,127.0.0.1,::1');
  }
});

test('without an answer of the system, connections are direct', async () => {
  const proxyFor = vi.spyOn(desktop.network, 'proxyFor').mockRejectedValue(new Error('No answer.'));
  expect(await adoptSystemProxy(CLOUD)).toBeNull();
  expect(process.env['HTTPS_PROXY']).toBeUndefined();
  // Forgets the earlier call but keeps the rejecting answer, so the last expectation covers the
  // second adoption alone.
  proxyFor.mockClear();
  // A blank variable counts as not set, so the search goes on to the next one, whose spaces are
  // trimmed.
  vi.stubEnv('HTTPS_PROXY', '  ').stubEnv('http_proxy', ' http://proxy.test:80 ');
  expect(await adoptSystemProxy(CLOUD)).toBe('http://proxy.test:80');
  expect(proxyFor).not.toHaveBeenCalled();
});
