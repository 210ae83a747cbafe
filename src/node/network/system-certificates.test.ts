import tls from 'node:tls';

import { expect, test } from 'vitest';

import { adoptSystemCertificates } from './system-certificates';

test('trusts the certificates of the system beside its own, each once', async () => {
  const [own = ''] = tls.getCACertificates('bundled');
  const system = tls.getCACertificates('system');
  tls.setDefaultCACertificates([own]);

  expect(await adoptSystemCertificates()).toBe(system.length);
  const trusted = tls.getCACertificates('default').map((text) => text.replace(/\s/g, ''));
  const expected = [own, ...system].map((text) => text.replace(/\s/g, ''));
  expect(new Set(trusted)).toEqual(new Set(expected));
  expect(trusted).toHaveLength(new Set(expected).size);
  expect(await adoptSystemCertificates()).toBe(0);
});
