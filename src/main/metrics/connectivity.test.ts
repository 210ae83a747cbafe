/*
 * Checks the connectivity probe against a fake network, in which a chosen set of addresses answers
 * and the rest stay silent. The injected request function also notes each address, so the test
 * sees how many were asked.
 */
import { expect, test } from 'vitest';

import { checkExternalConnectivity } from './connectivity';

const CLOUD = 'https://cloud.test/';

/** Answers for the targets that `reachable` accepts; the others never do, until they are cancelled. */
function network(reachable: (address: string) => boolean) {
  const asked: string[] = [];
  const request = async (address: string, { signal }: RequestInit) => {
    asked.push(address);
    // Even an error status is an answer, so 503 must count as online.
    if (reachable(address)) return new Response(null, { status: 503 });
    return new Promise((_resolve, reject) =>
      signal?.addEventListener('abort', () => reject(signal.reason)),
    );
  };
  return { request, asked };
}

test.each([
  { name: 'the cloud alone', reachable: (address: string) => address === CLOUD, online: true },
  { name: 'all but the cloud', reachable: (address: string) => address !== CLOUD, online: true },
  { name: 'nothing', reachable: () => false, online: false },
])('when $name answers, online is $online', async ({ reachable, online }) => {
  const { request, asked } = network(reachable);
  // The probe waits for all its targets, so a silent one holds it up until these 20 ms are over.
  expect(await checkExternalConnectivity(request, 20, CLOUD)).toBe(online);
  expect(asked).toHaveLength(3);
});
