import { orvaneFetch } from '#node/network/outbound-fetch';

import {
  adoptiumPlatform,
  findChecksum,
  nodeArchiveName,
  parseAdoptiumRelease,
  publishers,
} from './runtime-releases';
import type { VerifiedArchive } from './verified-archive';

const LIST_LIMIT_MS = 30_000;

const { platform, arch } = process;

/** The build of Node.js for this machine, with the checksum that its publisher gives. */
export async function findNodeArchive(version: string): Promise<VerifiedArchive> {
  const fileName = nodeArchiveName(version, platform, arch);
  if (!fileName) {
    throw new Error(
      `Orvane has no Node build for ${platform}/${arch}. Install Node manually and set its path in Settings.`,
    );
  }
  const folder = `${publishers.nodeDist}/${version}`;
  const response = await orvaneFetch(`${folder}/SHASUMS256.txt`, {
    signal: AbortSignal.timeout(LIST_LIMIT_MS),
  });
  if (!response.ok) {
    throw new Error(`Could not read the Node checksum list (HTTP ${response.status}).`);
  }
  const publisher = new URL(folder).hostname;
  const checksum = findChecksum(await response.text(), fileName);
  if (!checksum) {
    throw new Error(`${publisher} publishes no checksum for ${fileName}; refusing to install it.`);
  }
  const failure = `Could not download Node ${version}`;
  return { url: `${folder}/${fileName}`, fileName, checksum, publisher, failure };
}

/** The same for a JDK. */
export async function findJdkArchive(version: string): Promise<VerifiedArchive> {
  const target = adoptiumPlatform(platform, arch);
  if (!target) {
    throw new Error(
      `Orvane has no JDK build for ${platform}/${arch}. Install a JDK manually and set its path in Settings.`,
    );
  }
  const { architecture, os } = target;
  const response = await orvaneFetch(
    `${publishers.adoptiumApi}/${version}/hotspot?architecture=${architecture}&image_type=jdk&os=${os}&vendor=eclipse`,
    { signal: AbortSignal.timeout(LIST_LIMIT_MS) },
  );
  if (!response.ok) {
    throw new Error(`Could not read the Temurin release list (HTTP ${response.status}).`);
  }
  const release = parseAdoptiumRelease(await response.json());
  if (!release) {
    throw new Error(
      `Adoptium published no verifiable JDK ${version} build for this machine; refusing to install one.`,
    );
  }
  const { link: url, checksum, name: fileName } = release;
  const failure = 'Could not download the JDK';
  return { url, fileName, checksum, publisher: 'Adoptium', failure };
}
