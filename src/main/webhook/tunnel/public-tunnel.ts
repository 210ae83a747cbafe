import { orvaneFetch } from '#node/network/outbound-fetch';
import { proxiesByScheme } from '#node/network/proxy';
import { messageOf } from '#shared/errors';
import type { TunnelStatus } from '#shared/records/webhook';
import { parseJson, recordOf } from '#shared/workflow/json-value';

import { createLogger } from '../../core/logger';
import { readResponseTextCapped } from '../../http/read-response';
import { webhookServer } from '../webhook-server';
import { connectWithinWindow, type OpenTunnel } from './connect-window';
import { TUNNEL_CLIENT } from './tunnel-handshake';

/** The public tunnel service. */
const LOCALTUNNEL_ORIGIN = process.env['ORVANE_TUNNEL_ORIGIN'] || 'https://tunnel.orvane.app';

const SECOND = 1000;
const FIRST_RECONNECT_MS = 2 * SECOND;
const LONGEST_RECONNECT_MS = 120 * SECOND;
/** How often a tunnel is tried again that has never been open. */
const MAX_COLD_START_ATTEMPTS = 3;
const PING_INTERVAL_MS = 60 * SECOND;
const PING_TIMEOUT_MS = 10 * SECOND;
const FAILED_PINGS = 2;
const RECLAIM_INTERVAL_MS = 20 * SECOND;
const RECLAIM_MAX_MS = 300 * SECOND;
/** What the old tunnel still carries may end, after another took its place. */
const OLD_TUNNEL_GRACE_MS = 1500;

const log = createLogger('webhook-tunnel');

interface Listener {
  /** Takes the port, unless Orvane has it already. False while another program holds it. */
  start(port: number): Promise<boolean>;
  isRunning(): boolean;
}

interface Wish {
  readonly port: number;
  readonly subdomain: string | undefined;
}

const OFF: TunnelStatus = { status: 'off', url: null, error: null, reclaiming: false };

/** Makes the local listener public for as long as somebody wants it. There is one tunnel at most. */
export class PublicTunnel {
  readonly #origin: string;
  readonly #listener: Listener;
  #session: TunnelSession | undefined;
  #onUrlChanged: (url: string) => void = () => {};

  constructor(origin: string, listener: Listener) {
    this.#origin = origin;
    this.#listener = listener;
  }

  status(): TunnelStatus {
    return this.#session?.status() ?? OFF;
  }

  /** Answers when the first try has ended. It never fails: the status says what happened. */
  async start(port: number, subdomain?: string): Promise<TunnelStatus> {
    const session = (this.#session ??= new TunnelSession(this.#origin, this.#listener, (url) =>
      this.#onUrlChanged(url),
    ));
    await session.start({ port, subdomain });
    return session === this.#session ? session.status() : OFF;
  }

  /** Nothing is public afterwards, also when the tunnel was just about to open. */
  stop(): TunnelStatus {
    this.#session?.end();
    this.#session = undefined;
    return this.status();
  }

  /** Gives up trying, and keeps a tunnel that is open. */
  cancelReconnect(): TunnelStatus {
    this.#session?.cancelReconnect();
    return this.status();
  }

  /** Is told when the tunnel has got another address by itself. There is one such function. */
  setOnUrlChanged(listener: (url: string) => void): void {
    this.#onUrlChanged = listener;
  }
}

/** All from a start to the next stop. Whatever comes later belongs to nobody and is closed. */
class TunnelSession {
  readonly #origin: string;
  readonly #listener: Listener;
  readonly #onUrlChanged: (url: string) => void;
  readonly #end = new AbortController();
  #wish: Wish = { port: 0, subdomain: undefined };
  #isWanted = true;
  #status: TunnelStatus['status'] = 'off';
  #error: string | null = null;
  #live: OpenTunnel | undefined;
  #lastUrl: string | undefined;
  #opening: Promise<void> | undefined;
  #reconnect: NodeJS.Timeout | undefined;
  #attempts = 0;
  #wasOpen = false;
  #ping: NodeJS.Timeout | undefined;
  #reclaim: NodeJS.Timeout | undefined;

  constructor(origin: string, listener: Listener, onUrlChanged: (url: string) => void) {
    this.#origin = origin;
    this.#listener = listener;
    this.#onUrlChanged = onUrlChanged;
  }

  status(): TunnelStatus {
    return {
      status: this.#status,
      url: this.#live?.url ?? null,
      error: this.#error,
      reclaiming: this.#reclaim !== undefined,
    };
  }

  start(wish: Wish): Promise<void> {
    this.#wish = wish;
    this.#isWanted = true;
    this.#attempts = 0;
    return this.#open();
  }

  end(): void {
    this.#end.abort();
    this.#forgetReconnect();
    this.#drop();
  }

  cancelReconnect(): void {
    this.#isWanted = false;
    this.#forgetReconnect();
    if (!this.#live) this.#status = 'error';
  }

  /** Two that ask for a tunnel at the same time get the same one. */
  #open(): Promise<void> {
    if (this.#live) return Promise.resolve();
    return (this.#opening ??= this.#tryToOpen().finally(() => (this.#opening = undefined)));
  }

  async #tryToOpen(): Promise<void> {
    this.#forgetReconnect();
    this.#status = 'starting';
    this.#error = null;
    try {
      const tunnel = await this.#connect();
      this.#attempts = 0;
      this.#wasOpen = true;
      this.#takeOver(tunnel);
      this.#ping = setInterval(this.#pinger(), PING_INTERVAL_MS).unref();
      const { subdomain } = this.#wish;
      const got = subdomainOf(tunnel.url);
      if (!subdomain || got === subdomain)
        return log.info('Public tunnel opened', { url: tunnel.url });
      log.info('Relay assigned different subdomain; starting background reclaim', {
        wanted: subdomain,
        got,
      });
      this.#startReclaim(subdomain);
    } catch (error) {
      if (this.#end.signal.aborted) return;
      this.#status = 'error';
      this.#error = messageOf(error);
      log.error('Failed to open public tunnel', { error, attempt: this.#attempts + 1 });
      this.#scheduleReconnect();
    }
  }

  async #connect(options?: { fallback: boolean }): Promise<OpenTunnel> {
    const { port, subdomain } = this.#wish;
    // Another program on the port would be public in our place.
    if (!(await this.#listener.start(port))) {
      throw new Error(
        `Another program uses port ${port}, which Orvane needs to receive webhooks. Nothing was made public. Close that program, then start the tunnel again.`,
      );
    }
    const tunnel = await connectWithinWindow(
      {
        origin: this.#origin,
        subdomain,
        proxy: proxiesByScheme().httpsProxy || null,
        target: { port, isOurs: () => this.#listener.isRunning() },
        onError: (error) => this.#noteError(error),
        signal: this.#end.signal,
      },
      options,
    );
    if (!this.#end.signal.aborted) return tunnel;
    tunnel.close();
    throw new Error('The tunnel connection was cancelled.');
  }

  #takeOver(tunnel: OpenTunnel): void {
    this.#live = tunnel;
    this.#lastUrl = tunnel.url;
    this.#status = 'on';
    this.#error = null;
  }

  #noteError({ message }: Error): void {
    // One line for each kind of trouble: ten connections are tried again every second.
    if (message !== this.#error) log.warn('Public tunnel error', { error: message });
    this.#error = message;
  }

  #scheduleReconnect(): void {
    if (!this.#isWanted || this.#reconnect) return;
    if (!this.#wasOpen && this.#attempts >= MAX_COLD_START_ATTEMPTS) {
      this.#isWanted = false;
      this.#status = 'error';
      this.#error = `${this.#error ?? 'The tunnel could not be opened.'} Gave up after ${this.#attempts + 1} attempts — start the tunnel again once the network allows it, or use the managed relay instead.`;
      return log.warn('Giving up on the webhook tunnel');
    }
    this.#attempts++;
    this.#status = 'starting';
    const delay = Math.min(FIRST_RECONNECT_MS * 2 ** this.#attempts, LONGEST_RECONNECT_MS);
    log.info(`Scheduling webhook tunnel reconnect in ${delay}ms (attempt ${this.#attempts})`);
    this.#reconnect = setTimeout(() => void this.#openAgain(), delay).unref();
  }

  /** Nobody waits for it, so another address than before has to be told. */
  async #openAgain(): Promise<void> {
    const before = this.#lastUrl;
    await this.#open();
    if (this.#live && this.#live.url !== before) this.#onUrlChanged(this.#live.url);
  }

  #forgetReconnect(): void {
    clearTimeout(this.#reconnect);
    this.#reconnect = undefined;
  }

  /** Closes the tunnel with what looks after it. */
  #drop(): void {
    clearInterval(this.#ping);
    this.#stopReclaim();
    this.#live?.close();
    this.#live = undefined;
  }

  #pinger() {
    let failures = 0;
    return async (): Promise<void> => {
      const pinged = this.#live;
      if (!pinged) return;
      const problem = await pingListener(pinged.url, this.#end.signal);
      if (this.#live !== pinged) return;
      failures = problem ? failures + 1 : 0;
      if (!problem) return;
      log.warn('Webhook tunnel health ping failed', { error: problem, failures });
      if (failures < FAILED_PINGS) return;
      log.warn('Webhook tunnel appears dead after repeated failed health pings; forcing reconnect');
      this.#drop();
      this.#status = 'off';
      this.#scheduleReconnect();
    };
  }

  #startReclaim(wanted: string): void {
    const began = Date.now();
    let isProbing = false;
    this.#reclaim = setInterval(async () => {
      if (isProbing) return;
      if (!this.#isWanted || subdomainOf(this.#live?.url) === wanted) return this.#stopReclaim();
      if (Date.now() - began > RECLAIM_MAX_MS) {
        log.warn('Background reclaim timed out — relay cannot restore desired subdomain', {
          wanted,
          current: this.#live?.url,
        });
        return this.#stopReclaim();
      }
      isProbing = true;
      await this.#probe(wanted).catch((error: unknown) =>
        log.info('Reclaim probe error', { error }),
      );
      isProbing = false;
    }, RECLAIM_INTERVAL_MS).unref();
  }

  async #probe(wanted: string): Promise<void> {
    const old = this.#live;
    const probe = await this.#connect({ fallback: false });
    if (subdomainOf(probe.url) !== wanted || !old || this.#live !== old) {
      probe.close();
      return log.info('Reclaim probe: slot still occupied');
    }
    log.info('Background reclaim succeeded — switching tunnel', { url: probe.url, old: old.url });
    this.#stopReclaim();
    this.#takeOver(probe);
    const close = () => old.close();
    setTimeout(close, OLD_TUNNEL_GRACE_MS).unref();
    this.#onUrlChanged(probe.url);
  }

  #stopReclaim(): void {
    clearInterval(this.#reclaim);
    this.#reclaim = undefined;
  }
}

/**
 * Calls the public address and returns what is wrong, if anything. The answer has to be that of our
 * listener: for a tunnel that it lost, the service answers with a page of its own.
 */
async function pingListener(url: string, ended: AbortSignal): Promise<string | undefined> {
  try {
    const response = await orvaneFetch(url, {
      headers: { 'user-agent': TUNNEL_CLIENT, 'bypass-tunnel-reminder': '1' },
      signal: AbortSignal.any([ended, AbortSignal.timeout(PING_TIMEOUT_MS)]),
    });
    const { text } = await readResponseTextCapped(response, 1000, { onOverflow: 'truncate' });
    const { ok, error } = recordOf(parseJson(text));
    const isOurs = response.status === 404 && ok === false && error === 'Not found';
    return isOurs ? undefined : `HTTP ${response.status} from somebody else`;
  } catch (error) {
    return messageOf(error);
  }
}

/** The first part of the host's name, empty for what is no address. */
export const subdomainOf = (address = ''): string =>
  URL.parse(address)?.hostname.split('.')[0] ?? '';

export const publicTunnel = new PublicTunnel(LOCALTUNNEL_ORIGIN, webhookServer);
