import { randomUUID } from 'node:crypto';
import { existsSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import tls from 'node:tls';

const BUNDLE_NAME = 'orvane-git-ca-bundle.pem';

let bundle: string | null | undefined;

/**
 * The file with all root certificates that this process trusts: git reads them from nowhere else.
 * Null when it cannot be written, which is not tried again; git then uses its own.
 */
export function gitCaBundlePath(): string | null {
  // Systems clear their temporary folder, and git fails without a file that it was promised.
  const cleared = bundle && !existsSync(bundle);
  if (bundle === undefined || cleared) bundle = writeBundle();
  return bundle;
}

function writeBundle(): string | null {
  const certificates = tls.getCACertificates('default').map((certificate) => certificate.trim());
  if (certificates.length === 0) return null;
  const path = join(tmpdir(), BUNDLE_NAME);
  const draft = `${path}.${randomUUID()}`;
  try {
    // A new file that takes the name: others may share the folder, and own a file of that name.
    writeFileSync(draft, `${certificates.join('\n')}\n`, { mode: 0o600, flag: 'wx' });
    renameSync(draft, path);
    return path;
  } catch {
    rmSync(draft, { force: true });
    return null;
  }
}
