/** Where the publishers of Node.js and of the JDK offer their builds. */
export const publishers = {
  nodeDist: 'https://nodejs.org/dist',
  adoptiumApi: 'https://api.adoptium.net/v3/assets/latest',
  /** Adoptium keeps its archives there. */
  jdkDomain: 'github.com',
};

const CHECKSUM = /^[0-9a-f]{64}$/;

/** What the archive of a Node build is called. Undefined where there is no build. */
export function nodeArchiveName(
  version: string,
  platform: string,
  arch: string,
): string | undefined {
  const processor = { arm64: 'arm64', x64: 'x64' }[arch];
  const ends = {
    darwin: `darwin-${processor}.tar.gz`,
    linux: `linux-${processor}.tar.gz`,
    win32: `win-${processor}.zip`,
  };
  const end = Object.entries(ends).find(([name]) => name === platform)?.[1];
  return processor && end && `node-${version}-${end}`;
}

/** How Adoptium calls a machine. Undefined where there is no build for it. */
export function adoptiumPlatform(
  platform: string,
  arch: string,
): { readonly architecture: string; readonly os: string } | undefined {
  const architecture = { arm64: 'aarch64', x64: 'x64' }[arch];
  const os = { darwin: 'mac', linux: 'linux', win32: 'windows' }[platform];
  return architecture && os ? { architecture, os } : undefined;
}

/** The checksum of a file in a list with one "checksum  name" a line. */
export function findChecksum(list: string, fileName: string): string | undefined {
  const lines = list.split('\n').map((line) => line.trim().split(/\s+/));
  return lines.find(([checksum = '', name]) => name === fileName && CHECKSUM.test(checksum))?.[0];
}

export interface JdkRelease {
  readonly link: string;
  readonly checksum: string;
  readonly name: string;
}

/** The first release that can be verified and that the publisher itself offers. */
export function parseAdoptiumRelease(
  releases: unknown,
  domain = publishers.jdkDomain,
): JdkRelease | undefined {
  const isPublishers = (link: string) => {
    const host = URL.parse(link)?.hostname;
    return host === domain || host?.endsWith(`.${domain}`);
  };
  for (const release of Array.isArray(releases) ? releases : []) {
    const { link, checksum, name } = Object(Object(Object(release).binary).package);
    if (typeof link !== 'string' || typeof checksum !== 'string' || typeof name !== 'string') {
      continue;
    }
    if (name && CHECKSUM.test(checksum) && isPublishers(link)) return { link, checksum, name };
  }
  return undefined;
}
