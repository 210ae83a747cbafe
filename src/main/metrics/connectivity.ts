import { orvaneFetch } from '#node/network/outbound-fetch';

/** Two that are always there. The second needs no name resolution. */
const CONNECTIVITY_TARGETS = [
  'https://connectivitycheck.gstatic.com/generate_204',
  'https://1.1.1.1/',
];

type Request = (address: string, init: RequestInit) => Promise<unknown>;

/** Whether this computer reaches the outside world: any answer of any address counts. Never fails. */
export async function checkExternalConnectivity(
  request: Request = orvaneFetch,
  timeoutMs = 3000,
  primaryTarget = '',
): Promise<boolean> {
  const targets = [primaryTarget, ...CONNECTIVITY_TARGETS].filter(Boolean);
  const answered = await Promise.all(
    targets.map((target) =>
      // A redirect is an answer too: where it leads does not matter.
      request(target, {
        method: 'HEAD',
        redirect: 'manual',
        signal: AbortSignal.timeout(timeoutMs),
      }).then(
        () => true,
        () => false,
      ),
    ),
  );
  return answered.includes(true);
}
