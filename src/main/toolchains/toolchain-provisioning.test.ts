/*
 * Runs the provisioning service against a local HTTP server that plays the publishers, with real
 * downloads, real `tar` and real folders below a temporary one. Tests fill the `pages` map, the
 * server answers from it, and `publishers` is pointed at that server before the first test starts.
 * Only the lookup path is mocked, so that no runtime counts as present. Each test begins with an
 * intact Node archive and its matching checksum on offer, and then spoils or replaces what it
 * needs.
 */
import { spawnSync } from 'node:child_process';
import { hash } from 'node:crypto';
import { once } from 'node:events';
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';

import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest';

import { useTemporaryDatabase } from '../database/database.fixture';
import { getSettings, updateSettings } from '../settings/settings';
import { installedToolchains } from './installed-toolchains';
import {
  adoptiumPlatform,
  findChecksum,
  nodeArchiveName,
  parseAdoptiumRelease,
  publishers,
} from './runtime-releases';
import {
  DEFAULT_NODE_VERSION,
  runtimeForCommand,
  toolchainProvisioningService as toolchains,
} from './toolchain-provisioning-service';

// This machine has Node, at least.
vi.mock(import('#node/toolchains/toolchain-path'), async (original) => ({
  ...(await original()),
  // Neither `node` nor `java` is found there, so `ensure` gets past 'present' and has to look at
  // the user's settings.
  resolveToolchainPath: () => '/nowhere',
}));

/**
 * Installed runtimes end up in `toolchains` below this folder. Settings must start afresh for each
 * test: the second one expects 'ask' although the first has stored 'always'.
 */
const folder = useTemporaryDatabase();
/**
 * Has to be the name that the service looks up for this machine, as it is both a line of the
 * checksum list and a path on the server.
 */
const archiveName = nodeArchiveName(DEFAULT_NODE_VERSION, process.platform, process.arch) ?? '';

/** What the publishers answer, by path. A missing page is a 404. */
const pages = new Map<string, string | Buffer>();
const server = createServer((request, response) => {
  // Only the path counts. Query parameters of a request are dropped, so a page is stored without
  // them.
  const page = pages.get(new URL(request.url ?? '', 'http://localhost').pathname);
  response.writeHead(page === undefined ? 404 : 200).end(page);
});

beforeAll(async () => {
  // Port 0 lets the system pick a free port, which is known only once the server listens. The
  // addresses below can therefore not be set earlier.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  const { port } = server.address() as AddressInfo;
  publishers.nodeDist = `http://127.0.0.1:${port}/dist`;
  publishers.adoptiumApi = `http://127.0.0.1:${port}/assets`;
  // Links to a JDK have to lie on this domain, and the JDK test serves its archive from the local
  // server.
  publishers.jdkDomain = '127.0.0.1';
});
afterAll(() => void server.close());

let archive: Buffer;
beforeEach(() => {
  // Must come before `publish`, which serves whatever `archive` holds at the time of the call.
  archive = archiveOf('bin/node');
  pages.clear();
  publish(hash('sha256', archive));
});
/**
 * Offers the current `archive` under the given checksum. The two need not belong together, which
 * is how a test stages a mismatch.
 */
function publish(checksum: string): void {
  pages.set(`/dist/${DEFAULT_NODE_VERSION}/SHASUMS256.txt`, `${checksum}  ${archiveName}\n`);
  pages.set(`/dist/${DEFAULT_NODE_VERSION}/${archiveName}`, archive);
}

/** An archive as publishers make them: with one folder that holds everything. */
function archiveOf(program: string): Buffer {
  const content = join(folder, 'content/runtime-1.0');
  mkdirSync(join(content, program, '..'), { recursive: true });
  writeFileSync(join(content, program), 'a program');
  const file = join(folder, 'runtime.tar.gz');
  // The content folder is not emptied between calls, so the archive of the JDK test also carries
  // the `bin/node` that `beforeEach` wrote.
  spawnSync('tar', ['-czf', file, '-C', join(folder, 'content'), 'runtime-1.0']);
  return readFileSync(file);
}

it('installs nothing for a command before the user has allowed it', async () => {
  // The spy only counts; requests still go out to the local server.
  const asked = vi.spyOn(globalThis, 'fetch');
  expect(toolchains.status()).toEqual({ nodeAvailable: false, javaAvailable: false });
  expect(await toolchains.ensureNode()).toBe('needs_consent');
  updateSettings({ toolchainAutoProvision: 'never' });
  await toolchains.ensureRuntimeFor('npm test');
  expect(asked).not.toHaveBeenCalled();

  updateSettings({ toolchainAutoProvision: 'always' });
  // With no pages left the JDK list answers 404. `ensure` turns that rejection into 'failed', and
  // the single request shows that nothing is tried again.
  pages.clear();
  expect(await toolchains.ensureJava()).toBe('failed');
  expect(asked).toHaveBeenCalledOnce();
  expect(runtimeForCommand(' NPM test')).toBe('node');
  expect(runtimeForCommand('./gradlew build')).toBe('java');
  expect(runtimeForCommand('python -m x')).toBeUndefined();
});

it('installs Node only when its checksum matches', async () => {
  const bin = join(folder, 'toolchains/node', DEFAULT_NODE_VERSION, 'bin');
  // Has the length of a SHA-256 checksum but belongs to another content, so the download succeeds
  // and only the comparison fails.
  publish('0'.repeat(64));
  await expect(toolchains.provisionForUser('node')).rejects.toThrow(
    'The downloaded archive does not match the checksum 127.0.0.1 publishes. Nothing was installed.',
  );
  // The checksum list stays, so the service gets as far as the archive itself and reports the
  // status of that answer.
  pages.delete(`/dist/${DEFAULT_NODE_VERSION}/${archiveName}`);
  await expect(toolchains.provisionForUser('node')).rejects.toThrow(
    `Could not download Node ${DEFAULT_NODE_VERSION} (HTTP 404).`,
  );
  // `remember` is true by default, yet consent is stored only after an installation has succeeded.
  expect(getSettings()).toMatchObject({ toolchainAutoProvision: 'ask', toolchainNodePath: null });
  // The staging folder is removed after a failure too, and the `node` folder is not created before
  // the archive is unpacked.
  expect(readdirSync(join(folder, 'toolchains'))).toEqual([]);

  publish(hash('sha256', archive));
  // The second call arrives while the first is still installing and gets the same promise. Only
  // the first stores the consent.
  const both = [toolchains.provisionForUser('node'), toolchains.provisionForUser('node', false)];
  const provisioned = { tool: 'node', version: DEFAULT_NODE_VERSION, binDirectory: bin };
  expect(await Promise.all(both)).toEqual([provisioned, provisioned]);
  expect(existsSync(join(bin, 'node'))).toBe(true);
  expect(getSettings().toolchainAutoProvision).toBe('always');
  expect(installedToolchains()).toEqual([bin]);
});

it('installs the first JDK that can be verified', async () => {
  archive = archiveOf('bin/java');
  const link = `${publishers.adoptiumApi}/jdk.tar.gz`;
  const release = { link, name: 'jdk.tar.gz', checksum: hash('sha256', archive) };
  // Two offers to pass over: one without a checksum, one whose link leads to a foreign host. The
  // usable release comes last in the list.
  const others = [{ checksum: '' }, { link: 'https://elsewhere.org/jdk.tar.gz' }];
  const releases = [...others.map((other) => ({ ...release, ...other })), release];
  const list = JSON.stringify(releases.map((one) => ({ binary: { package: one } })));
  // The 21 is the default JDK version of the service and has to change along with it.
  pages.set('/assets/21/hotspot', list);
  pages.set('/assets/jdk.tar.gz', archive);
  const { binDirectory } = await toolchains.provisionForUser('java', false);
  expect(binDirectory).toBe(getSettings().toolchainJavaPath);
  expect(getSettings().toolchainAutoProvision).toBe('ask');
});

it('knows the builds that publishers offer', () => {
  expect(nodeArchiveName('v1', 'win32', 'x64')).toBe('node-v1-win-x64.zip');
  expect(nodeArchiveName('v1', 'darwin', 'arm64')).toBe('node-v1-darwin-arm64.tar.gz');
  expect(nodeArchiveName('v1', 'linux', 'ia32')).toBeUndefined();
  expect(nodeArchiveName('v1', 'freebsd', 'x64')).toBeUndefined();
  expect(adoptiumPlatform('darwin', 'arm64')).toEqual({ architecture: 'aarch64', os: 'mac' });
  expect(adoptiumPlatform('linux', 'ia32')).toBeUndefined();

  const checksum = 'a'.repeat(64);
  // Neither line counts: the first checksum is in capitals, and the second belongs to `x.asc`,
  // whose name merely starts with the one wanted.
  expect(findChecksum(`${checksum.toUpperCase()}  x\n${checksum}  x.asc`, 'x')).toBeUndefined();
  expect(findChecksum(`0  x\n ${checksum} x`, 'x')).toBe(checksum);
  const offer = (link: string) => [{ binary: { package: { link, checksum, name: 'x' } } }];
  // Ends with the letters of the domain without being a subdomain of it; `a.jdk.org` below is one.
  expect(parseAdoptiumRelease(offer('https://notjdk.org/x'), 'jdk.org')).toBeUndefined();
  expect(parseAdoptiumRelease(offer('https://a.jdk.org/x'), 'jdk.org')).toMatchObject({ checksum });
  expect(parseAdoptiumRelease({ message: 'No' })).toBeUndefined();
});
