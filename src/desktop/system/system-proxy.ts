import { withinTime } from '#node/within-time';

import type { DesktopNetwork } from '../desktop';
import type { HostContext } from '../host-context';
import { systemMayHaveProxy } from './proxy-settings';

const TIME_LIMIT_MS = 2900;
/** How long to wait for the choice: most are made at once, some take a script from the network. */
const PATIENCE_MS = [100, 1800];

/** The browser as a whole, as far as it reports what its network does. */
export interface NetworkReporter {
  send(
    name: 'Tracing.start',
    params: {
      transferMode: 'ReportEvents';
      traceConfig: { includedCategories: string[]; excludedCategories: string[] };
    },
  ): Promise<unknown>;
  send(name: 'Tracing.end', params: Record<never, never>): Promise<unknown>;
  on(name: 'Tracing.dataCollected', listener: (data: { value: NetworkEvent[] }) => void): void;
  on(name: 'Tracing.tracingComplete', listener: () => void): void;
}

/** One step of a request. All steps of a request carry the same id. */
export interface NetworkEvent {
  readonly name: string;
  readonly id2?: { readonly local?: string };
  readonly args: { readonly params?: { readonly url?: string; readonly proxy_info?: string } };
}

/**
 * Where the system has proxy settings, asks the browser which proxy it takes: it follows them all,
 * with their configuration scripts and exceptions. It says so only while it sends a request.
 */
export function createNetwork(context: HostContext, browser: NetworkReporter): DesktopNetwork {
  let events: NetworkEvent[] = [];
  let complete = () => {};
  browser.on('Tracing.dataCollected', ({ value }) => void events.push(...value));
  browser.on('Tracing.tracingComplete', () => complete());

  async function ask(url: string): Promise<string | undefined> {
    if (!(await systemMayHaveProxy())) return undefined;
    for (const patience of PATIENCE_MS) {
      const answer = proxyAnswer(await eventsDuring(requestScript(url, patience)), url);
      if (answer !== undefined) return proxyFromAnswer(answer);
    }
    throw new Error(`The browser named no proxy for ${url}.`);
  }

  async function eventsDuring(request: string): Promise<readonly NetworkEvent[]> {
    events = [];
    await browser.send('Tracing.start', {
      transferMode: 'ReportEvents',
      traceConfig: {
        includedCategories: ['netlog', 'disabled-by-default-netlog'],
        excludedCategories: ['*'],
      },
    });
    const completed = new Promise<void>((resolve) => (complete = resolve));
    try {
      await context.runHidden(request);
    } finally {
      await browser.send('Tracing.end', {});
    }
    await completed;
    return events;
  }

  // The browser reports to one listener at a time.
  let turn: Promise<unknown> = Promise.resolve();
  return {
    proxyFor(url) {
      const answer = turn.then(() => ask(url));
      turn = answer.catch(() => {});
      const timeoutMessage = 'The browser did not name the proxy in time.';
      return withinTime({ ms: TIME_LIMIT_MS, timeoutMessage }, () => answer);
    },
  };
}

/** Only the way to the address matters, so nothing waits for the response. */
function requestScript(url: string, patience: number): string {
  const options = `{ mode: 'no-cors', cache: 'no-store', signal: AbortSignal.timeout(${patience}) }`;
  return `fetch(${JSON.stringify(url)}, ${options}).then(() => true, () => false)`;
}

/** What the browser decided for the request to an address, among all that its network did. */
function proxyAnswer(events: readonly NetworkEvent[], url: string): string | undefined {
  const { origin } = new URL(url);
  const request = events.find(
    ({ name, args }) =>
      name === 'HTTP_STREAM_JOB_CONTROLLER' && args.params?.url?.startsWith(`${origin}/`),
  );
  const decision = events.find(
    ({ name, id2 }) =>
      name === 'PROXY_RESOLUTION_SERVICE_RESOLVED_PROXY_LIST' && id2?.local === request?.id2?.local,
  );
  return decision?.args.params?.proxy_info;
}

/** Reads the first usable entry of an answer such as "PROXY proxy.test:8080;DIRECT". */
export function proxyFromAnswer(answer: string): string | undefined {
  const schemes = new Map([
    ['PROXY', 'http'],
    ['HTTPS', 'https'],
  ]);
  for (const entry of answer.split(';')) {
    const [keyword = '', address] = entry.trim().split(/\s+/, 2);
    if (keyword.toUpperCase() === 'DIRECT') return undefined;
    const scheme = schemes.get(keyword.toUpperCase());
    if (scheme && address) return `${scheme}://${address}`;
  }
  return undefined;
}
