import { hostname } from 'node:os';

import { messageOf } from '#shared/errors';
import type { RelayInfo } from '#shared/records/public-access';
import type { WebhookTrigger } from '#shared/records/webhook';

import { z } from 'zod';

import { accountIdentity, credentialFields } from '../../core/account';
import { createLogger } from '../../core/logger';
import { createTurns } from '../../core/turns';
import { webhookTriggerRepo } from '../../database/repos/webhook-trigger-repo';
import { CLOUD_ADDRESS } from '../../network/cloud-address';
import { HandledEvents } from './handled-events';
import { relayBase, relayBaseOr } from './relay-address';
import { RelayPolling } from './relay-polling';
import { isStaleBinding, requestRelay, type RelayRequest } from './relay-requests';
import { relaySettings } from './relay-settings';
import { checkRelayUrl } from './relay-url-check';

const relayEvent = z.object({
  id: z.coerce.string(),
  localTriggerId: z.string(),
  headers: z.record(z.string(), z.coerce.string()).nullish(),
  payload: z.unknown().optional(),
  rawBody: z.string().nullish(),
  receivedAt: z.string().nullish(),
});
type RelayEvent = z.infer<typeof relayEvent>;

/** A delivery that the relay held for this computer. */
export interface RelayedRequest {
  readonly headers: Readonly<Record<string, string>>;
  readonly body: unknown;
  /** The body as it was sent, for signatures. */
  readonly raw: string;
  /** When the relay took it (ISO 8601); absent when the relay does not say. */
  readonly receivedAt?: string;
}

type IncomingHandler = (localTriggerId: string, request: RelayedRequest) => Promise<unknown>;

type Connection = 'relay' | 'support';

/** How long an event is tried again whose handling fails. */
const GIVE_UP_AFTER_MS = 3_600_000;

const log = createLogger('webhook-relay');

/**
 * Receives deliveries without an open port: the cloud service takes them at public addresses, and
 * this client fetches them. Approvals from afar and support go the same way.
 */
export class RelayClient {
  readonly #cloudAddress: string;
  readonly #handled = new HandledEvents();
  /** By the ids of events that the relay still holds because handling them fails. */
  readonly #failingSince = new Map<string, number>();
  readonly #inTurn = createTurns();
  readonly #polling = new RelayPolling({
    run: (answered) => this.#fetchEvents(answered),
    mend: (error) => this.#mendBinding(error, { verifyPoll: false }),
    failed: (lastError) => relaySettings.set({ lastError }),
    describe: messageOf,
  });
  #onIncoming: IncomingHandler | undefined;
  #afterPoll: (() => Promise<unknown>) | undefined;

  constructor(cloudAddress: string) {
    this.#cloudAddress = cloudAddress;
  }

  info(): RelayInfo {
    return {
      enabled: this.#enabled(),
      connected: this.isConnected(),
      polling: this.#polling.started,
      pollInFlight: this.#polling.inFlight,
      apiBaseUrl: this.#base(),
      publicBaseUrl: relaySettings.publicBase(),
      deviceId: relaySettings.deviceId(),
      lastSyncAt: relaySettings.get('lastSyncAt') ?? null,
      lastPollAt: relaySettings.get('lastPollAt') ?? null,
      lastError: relaySettings.get('lastError') ?? null,
    };
  }

  /** A connection for support alone does not count. */
  isConnected(): boolean {
    return this.#enabled() && relaySettings.token() !== null;
  }

  /** Takes every delivery, one after the other. There is one handler. */
  setIncomingHandler(handler: IncomingHandler): void {
    this.#onIncoming = handler;
  }

  /** Runs after every poll that the relay answered. There is one such function. */
  onAfterPoll(work: () => Promise<unknown>): void {
    this.#afterPoll = work;
  }

  /** Sends a request of another feature and returns the data of its answer. */
  async call(method: string, path: string, body?: object): Promise<unknown> {
    const token = this.#enabled() && relaySettings.token();
    if (!token) throw new Error('The Orvane relay is not connected.');
    return this.#request({ method: method === 'GET' ? 'GET' : 'POST', path, body, token });
  }

  /** The same for support, which needs an account but no connected relay. */
  async supportCall(method: 'GET' | 'POST', path: string, body?: object): Promise<unknown> {
    const token = await this.ensureSupportToken();
    try {
      return await this.#request({ method, path, body, token });
    } catch (error) {
      if (!isStaleBinding(error)) throw error;
      await this.#bind(this.#enabled() ? 'relay' : 'support', token);
      return this.#request({ method, path, body, token: await this.ensureSupportToken() });
    }
  }

  /** The token for requests of support. The first one introduces this computer to the relay. */
  async ensureSupportToken(): Promise<string> {
    if (!accountIdentity.current()?.credential) {
      if (relaySettings.token()) relaySettings.setToken('');
      throw new Error('Sign in to Orvane to raise and track support tickets.');
    }
    return relaySettings.token() ?? this.#bind('support', null);
  }

  /** Introduces this computer to the relay, gets addresses for all triggers and begins to poll. */
  async connect({ verifyPoll = true } = {}): Promise<RelayInfo> {
    await this.#bind('relay');
    return this.#begin(verifyPoll);
  }

  async disconnect(): Promise<RelayInfo> {
    this.#polling.stop();
    return this.#inTurn('binding', async () => {
      const token = relaySettings.token();
      if (token) {
        await this.#request({
          method: 'POST',
          path: '/api/v1/relay/devices/disconnect',
          token,
        }).catch(warn('Relay server-side disconnect failed'));
      }
      relaySettings.setToken('');
      relaySettings.set({
        enabled: 'false',
        publicBase: '',
        lastSyncAt: '',
        lastPollAt: '',
        lastError: '',
      });
      for (const { id } of webhookTriggerRepo.list()) relaySettings.setTriggerUrl(id, '');
      this.#polling.stop();
      return this.info();
    });
  }

  start(): void {
    if (this.isConnected()) this.#polling.start();
  }

  stop(): void {
    this.#polling.stop();
  }

  /** Fetches what the relay holds. It never fails: `info` has what went wrong. */
  poll(): Promise<void> {
    return this.#polling.poll();
  }

  /** Tells the relay of every trigger. */
  async syncTriggers({ allowReconnect = true } = {}): Promise<RelayInfo> {
    if (!relaySettings.token()) return this.info();
    try {
      for (const trigger of webhookTriggerRepo.list()) await this.registerTrigger(trigger);
    } catch (error) {
      if (allowReconnect && (await this.#mendBinding(error))) return this.info();
      throw error;
    }
    relaySettings.set({ lastSyncAt: new Date().toISOString() });
    return this.info();
  }

  /** Returns the public address of the trigger, or null while the relay is not connected. */
  async registerTrigger(
    { id, provider, name, enabled }: Pick<WebhookTrigger, 'id' | 'provider' | 'name' | 'enabled'>,
    { rotateSecret = false } = {},
  ): Promise<string | null> {
    const token = relaySettings.token();
    if (!token || !this.#enabled()) return null;
    const known = relaySettings.triggerUrl(id);
    const answer = await this.#request({
      method: 'POST',
      path: '/api/v1/relay/triggers',
      token,
      body: {
        localTriggerId: id,
        provider,
        name,
        enabled,
        rotateSecret: rotateSecret || known === '',
      },
    });
    const url = z.object({ url: z.string() }).safeParse(answer).data?.url || known;
    if (url) relaySettings.setTriggerUrl(id, url);
    relaySettings.set({ lastError: '' });
    return url || null;
  }

  /** Gives the public address of a trigger up. It never fails. */
  async deregisterTrigger(id: string): Promise<void> {
    relaySettings.setTriggerUrl(id, '');
    const token = relaySettings.token();
    if (!token || !this.#enabled()) return;
    const path = `/api/v1/relay/triggers/${encodeURIComponent(id)}`;
    await this.#request({ method: 'DELETE', path, token }).catch(
      warn('Relay trigger deregistration failed', { id }),
    );
  }

  relayUrlForTrigger(id: string): string | null {
    return (this.#enabled() && relaySettings.triggerUrl(id)) || null;
  }

  validateTriggerUrl(url: string): Promise<{ ok: boolean; message: string }> {
    return checkRelayUrl(url);
  }

  #enabled(): boolean {
    return relaySettings.get('enabled') === 'true';
  }

  /** A token belongs to the address that gave it. */
  #base(): string {
    const used = relaySettings.token() === null ? '' : relaySettings.get('apiBase');
    return relayBaseOr(this.#cloudAddress, used ?? '');
  }

  #request(request: RelayRequest): Promise<unknown> {
    return requestRelay(this.#base(), request);
  }

  /**
   * Registers this computer and returns its token. With `replaced`, only while that is still the
   * token in use: otherwise somebody was faster, or has disconnected.
   */
  #bind(connection: Connection, replaced?: string | null): Promise<string> {
    return this.#inTurn('binding', async () => {
      const current = relaySettings.token();
      if (replaced !== undefined && current !== replaced) {
        if (current) return current;
        throw new Error('The Orvane relay is not connected.');
      }
      const credential = accountIdentity.current()?.credential;
      if (!credential) throw new Error('Sign in to Orvane before connecting the managed relay.');
      const base = relayBase(this.#cloudAddress);
      const answer = await requestRelay(base, {
        method: 'POST',
        path: '/api/v1/relay/devices/register',
        body: {
          ...credentialFields(credential),
          deviceId: relaySettings.deviceId(),
          deviceName: hostname(),
          osPlatform: process.platform,
          ...(connection === 'support' && { purpose: 'support' }),
        },
      });
      const { relayToken, publicApiBaseUrl } = readRegistration(answer);
      relaySettings.setToken(relayToken);
      relaySettings.set({ apiBase: base });
      if (connection === 'relay') {
        relaySettings.set({
          publicBase: publicApiBaseUrl ?? '',
          enabled: 'true',
          lastPollAt: '',
          lastError: '',
        });
      }
      return relayToken;
    });
  }

  async #begin(verifyPoll: boolean): Promise<RelayInfo> {
    await this.syncTriggers({ allowReconnect: false });
    this.start();
    if (verifyPoll) await this.poll();
    return this.info();
  }

  /** Registers again when the relay has forgotten this computer. True when it did. */
  async #mendBinding(error: unknown, { verifyPoll = true } = {}): Promise<boolean> {
    const token = relaySettings.token();
    if (!isStaleBinding(error) || !this.#enabled() || !accountIdentity.current()?.credential) {
      return false;
    }
    try {
      await this.#bind('relay', token);
      await this.#begin(verifyPoll);
      log.info('The relay is connected again after registering this computer anew');
      return true;
    } catch (failure) {
      log.warn('Relay reconnect after a stale binding failed', { error: failure });
      return false;
    }
  }

  async #fetchEvents(answered: () => void): Promise<'later' | 'never' | void> {
    if (!this.#onIncoming) return 'later';
    const token = relaySettings.token();
    if (!token) return 'never';
    const events = await this.#request({ method: 'GET', path: '/api/v1/relay/events', token });
    relaySettings.set({ lastPollAt: new Date().toISOString(), lastError: '' });
    answered();

    const failures: unknown[] = [];
    for (const event of readEvents(events)) {
      // One that fails does not keep the others waiting.
      await this.#take(event, token).catch((error: unknown) => failures.push(error));
    }
    await this.#afterPoll?.().catch(warn('Relay after-poll work failed'));
    if (failures.length > 0) throw failures[0];
  }

  async #take(event: RelayEvent, token: string): Promise<void> {
    const { id } = event;
    if (!this.#handled.has(id)) {
      await this.#handOver(event);
      this.#handled.add(id);
    }
    await this.#request({ method: 'POST', path: `/api/v1/relay/events/${id}/ack`, token });
  }

  /** After a failure the relay keeps the event, and the next poll brings it again. */
  async #handOver(event: RelayEvent): Promise<void> {
    const { id, localTriggerId, headers, payload, rawBody, receivedAt } = event;
    try {
      await this.#onIncoming?.(localTriggerId, {
        headers: headers ?? {},
        body: payload ?? null,
        raw: rawBody ?? '',
        ...(receivedAt && { receivedAt }),
      });
    } catch (error) {
      const since = this.#failingSince.get(id) ?? Date.now();
      this.#failingSince.set(id, since);
      if (Date.now() - since < GIVE_UP_AFTER_MS) throw error;
      log.error('A delivery from the relay is given up', { id, localTriggerId, error });
    }
    this.#failingSince.delete(id);
  }
}

const registration = z.object({
  relayToken: z.string().min(1),
  publicApiBaseUrl: z.string().nullish(),
});

function readRegistration(answer: unknown): z.infer<typeof registration> {
  const { data } = registration.safeParse(answer);
  if (!data) throw new Error('Relay returned an unexpected response.');
  return data;
}

/** One that cannot be read is left to the relay: acknowledging it would delete it. */
function readEvents(answer: unknown): RelayEvent[] {
  if (answer == null) return [];
  if (!Array.isArray(answer)) throw new Error('Relay returned an unexpected response.');
  return answer.flatMap((item) => {
    const { data, error } = relayEvent.safeParse(item);
    if (error) log.warn('A relay event cannot be read', { error: z.prettifyError(error) });
    return data ?? [];
  });
}

const warn =
  (message: string, meta: object = {}) =>
  (error: unknown): void =>
    log.warn(message, { ...meta, error });

export const webhookRelayClient = new RelayClient(CLOUD_ADDRESS);
