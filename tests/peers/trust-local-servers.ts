import tls from 'node:tls';

import { afterAll, beforeAll } from 'vitest';

import { certificate } from './localhost-certificate';

/** Lets the tests of a file connect to servers that show the certificate for this machine. */
export function trustLocalServers(): void {
  const trusted = tls.getCACertificates('default');
  beforeAll(() => tls.setDefaultCACertificates([...trusted, certificate]));
  afterAll(() => tls.setDefaultCACertificates(trusted));
}
