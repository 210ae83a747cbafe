/*
 * Polls the cloud service for the organization of the signed-in account and holds the latest
 * answer in one context object. A refresh starts a lookup or joins the one under way; the lookup
 * asks, reads the answer and puts a new context in place, and an event goes out only when
 * something visible differs. Failures keep the organization and are noted beside it, whereas a
 * refusal or a plain no clears it. A reset aborts the running lookup, which checks that signal
 * before it changes the context.
 */
import { orvaneFetch } from '#node/network/outbound-fetch';
import { IPC_EVENTS } from '#shared/channels';
import { messageOf } from '#shared/errors';
import type { OrganizationContext } from '#shared/records/organization';

import { accountIdentity, credentialFields, type CloudCredential } from '../core/account';
import { eventBus } from '../core/event-bus';
import { readResponseTextCapped } from '../http/read-response';
import { CLOUD_ADDRESS } from '../network/cloud-address';
import { readOrganizationAnswer } from './organization-answer';

const LOOKUP_TIMEOUT_MS = 10_000;
/**
 * A longer answer throws and counts as a failed lookup, so the organization known so far stays.
 */
const MOST_BYTES = 5_000_000;
const LEAST_POLL_SECONDS = 30;
const MOST_POLL_SECONDS = 86_400;
/** The cloud service does not know the account, or no longer. */
const NOT_GOVERNED: readonly number[] = [401, 403, 404];

const EMPTY: OrganizationContext = {
  inOrganization: false,
  organizationId: null,
  organizationName: null,
  organizationSlug: null,
  organizationStatus: null,
  role: null,
  agents: [],
  syncedAt: null,
  stale: false,
  lastError: null,
};

/**
 * Knows which organization governs this desktop, and which agents it provides. The answer is kept in
 * memory only, and stays in force while the cloud service cannot be reached.
 */
export class OrganizationContextService {
  readonly #cloudAddress: string;
  #context = EMPTY;
  #revision: string | null = null;
  /**
   * In force until the service sends its own number: 720 minutes are 12 hours without a fresh
   * answer.
   */
  #graceMinutes = 720;
  #pollSeconds = 300;
  #lookup: { readonly cancel: AbortController; readonly done: Promise<void> } | undefined;
  #timer: NodeJS.Timeout | undefined;

  constructor(cloudAddress: string) {
    this.#cloudAddress = cloudAddress.replace(/\/+$/, '');
  }

  current(): OrganizationContext {
    const { agents, syncedAt, inOrganization } = this.#context;
    const age = syncedAt === null ? 0 : Date.now() - syncedAt;
    // Worked out at each read, because it comes with time and not with an answer. Exactly 720
    // minutes are still within the grace.
    const stale = inOrganization && age > this.#graceMinutes * 60_000;
    return { ...this.#context, agents: [...agents], stale };
  }

  /** Whether an organization sets up the AI agents of this computer. */
  isManaged(): boolean {
    return this.#context.inOrganization;
  }

  /** Asks the cloud service. It never fails: what went wrong is in the context. */
  async refresh(): Promise<OrganizationContext> {
    const credential = accountIdentity.current()?.credential;
    // The field is set before anything is awaited, so a second caller finds the lookup and waits
    // for the same promise.
    if (credential) await (this.#lookup ??= this.#startLookup(credential)).done;
    else this.reset();
    return this.current();
  }

  start(): void {
    // The field keeps its timer even while that timer's round is running, so a start in between
    // does not begin a second chain.
    if (this.#timer) return;
    void this.refresh();
    this.#schedule();
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#timer = undefined;
  }

  /** Forgets the organization. An answer that is still to come does not bring it back. */
  reset(): void {
    this.#lookup?.cancel.abort();
    this.#lookup = undefined;
    // With the old revision the service could answer that nothing changed, while no agents are
    // held any more.
    this.#revision = null;
    this.#change(EMPTY);
  }

  #schedule(): void {
    // The upper bound also keeps the delay within the 2,147,483,647 ms that setTimeout can hold;
    // beyond it Node would fire after 1 ms.
    const seconds = Math.min(Math.max(this.#pollSeconds, LEAST_POLL_SECONDS), MOST_POLL_SECONDS);
    // The next wait begins only after the refresh has ended, so rounds do not overlap and a new
    // poll time applies at once. The timer does not keep the process alive.
    const timer = setTimeout(async () => {
      await this.refresh();
      // A stop during the refresh, with or without a new start, leaves another value here, and
      // this chain then ends.
      if (this.#timer === timer) this.#schedule();
    }, seconds * 1000).unref();
    this.#timer = timer;
  }

  #startLookup(credential: CloudCredential) {
    const cancel = new AbortController();
    const done = this.#look(credential, cancel.signal).finally(() => {
      // After a reset a newer lookup may be in the field, and the older one must not clear it.
      if (this.#lookup?.cancel === cancel) this.#lookup = undefined;
    });
    return { cancel, done };
  }

  async #look(credential: CloudCredential, cancelled: AbortSignal): Promise<void> {
    try {
      const answer = await this.#ask(credential, cancelled);
      if (cancelled.aborted) return;
      if (!answer?.organization) {
        this.reset();
        // A refusal by status leaves no sync time; a clear no from the service counts as a sync
        // and gets one.
        if (answer) this.#change({ ...EMPTY, syncedAt: Date.now() });
        return;
      }
      // What the answer leaves out stays as it was, the agents included.
      this.#graceMinutes = answer.graceMinutes ?? this.#graceMinutes;
      this.#pollSeconds = answer.pollSeconds ?? this.#pollSeconds;
      this.#revision = answer.revision ?? this.#revision;
      const agents = answer.agents ?? this.#context.agents;
      // Starting from EMPTY clears the error of an earlier round.
      this.#change({ ...EMPTY, ...answer.organization, agents, syncedAt: Date.now() });
    } catch (error) {
      // The old sync time stays, so the age grows from the last success until the context is
      // stale.
      if (!cancelled.aborted) this.#change({ ...this.#context, lastError: messageOf(error) });
    }
  }

  /** Null when no organization can govern the account. */
  async #ask(credential: CloudCredential, cancelled: AbortSignal) {
    const response = await orvaneFetch(`${this.#cloudAddress}/api/v1/desktop/organization/agents`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ ...credentialFields(credential), revision: this.#revision }),
      // The credential is for this address alone.
      redirect: 'manual',
      signal: AbortSignal.any([cancelled, AbortSignal.timeout(LOOKUP_TIMEOUT_MS)]),
    });
    if (!response.ok) {
      await response.body?.cancel();
      // Only a 401 is held against the credential; 403 and 404 end the organization without
      // refusing it.
      if (response.status === 401) accountIdentity.refuse(credential);
      if (NOT_GOVERNED.includes(response.status)) return null;
      throw new Error(`organization sync failed: ${response.status}`);
    }
    const { text } = await readResponseTextCapped(response, MOST_BYTES, { onOverflow: 'throw' });
    return readOrganizationAnswer(text);
  }

  /** Windows hear only of what they show. */
  #change(context: OrganizationContext): void {
    // Taken before the assignment, while the event needs the new context in place, since it sends
    // current().
    const before = shown(this.#context);
    this.#context = context;
    if (shown(context) !== before) eventBus.publish(IPC_EVENTS.organizationChanged, this.current());
  }
}

/**
 * Compares as text, which needs a fixed order of properties: each context is spread from EMPTY or
 * from the one before, so the order holds.
 */
const shown = (context: OrganizationContext): string =>
  JSON.stringify({ ...context, syncedAt: null, lastError: null });

export const organizationContextService = new OrganizationContextService(CLOUD_ADDRESS);
