import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import tls from 'node:tls';

import { afterAll, beforeAll } from 'vitest';

/** A certificate for this machine with its key, which protects nothing: it was made for tests. */
export const certificateFile = join(import.meta.dirname, 'localhost.pem');
export const certificate = readFileSync(certificateFile, 'utf8');

/** Lets the tests of a file connect to servers that show it. */
export function trustLocalServers(): void {
  const trusted = tls.getCACertificates('default');
  beforeAll(() => tls.setDefaultCACertificates([...trusted, certificate]));
  afterAll(() => tls.setDefaultCACertificates(trusted));
}
