/*
 * Manages webhook triggers from creation to removal and passes deliveries from the relay, from
 * tests and from retries to `handleIncoming`. Triggers live in the repository under an id, while
 * `handleIncoming` is given their secret, so each of these ways first looks up the trigger by id.
 * Changes are stored first and then told to the relay, whose failure to register a trigger is
 * logged and does not undo them. Where a trigger is missing, some methods answer null or a failed
 * result, and `configureSecurity` throws.
 */
import { randomBytes } from 'node:crypto';

import {
  type IncomingWebhookResult,
  MOST_DELIVERY_ATTEMPTS,
  type PublishedTrigger,
  type SimulatedDelivery,
  type WebhookDelivery,
  type WebhookProvider,
  type WebhookRequest,
  type WebhookSecurityStatus,
  type WebhookTrigger,
  type WebhookTriggerHealth,
} from '#shared/records/webhook';
import { parseWebhook, samplePayload, WEBHOOK_SERVICES } from '#shared/triggers/webhook-services';

import { recordAudit } from '../audit/audit';
import { createLogger } from '../core/logger';
import { webhookTriggerRepo } from '../database/repos/webhook-trigger-repo';
import { assertWorkflowRunnable } from '../task-commands/trigger-workflow';
import { handleIncoming } from './deliveries/handle-incoming';
import { MAX_DELIVERIES, webhookDeliveryStore } from './deliveries/webhook-delivery-store';
import { publishSettings } from './publishing/publish-settings';
import { endRegistration, registerAgain } from './publishing/registrations';
import { withUrl } from './publishing/trigger-urls';
import { webhookRelayClient } from './relay/relay-client';
import { type SecurityInput, signatureSettings } from './signatures/signature-settings';
import { admittedChats } from './telegram/admitted-chats';

/** A trigger as somebody enters it. */
interface TriggerInput {
  readonly name: string;
  readonly provider: WebhookProvider;
  readonly workflowId: string;
  /**
   * Left out, it means on for a new trigger and no change for a stored one.
   */
  readonly enabled?: boolean | undefined;
  readonly promptTemplate?: string | null | undefined;
  readonly payloadPaths?: WebhookTrigger['payloadPaths'] | undefined;
}

const log = createLogger('webhook');
/**
 * Makes a handler for `catch`, so that a failed call outside ends as a warning and the caller goes
 * on.
 */
const warn = (message: string) => (error: unknown) => log.warn(message, { error });

/** The addresses at which outside services start workflows. */
export const webhookService = {
  /** Newest first. */
  list: (): PublishedTrigger[] => webhookTriggerRepo.list().map(withUrl),

  create({ name, enabled = true, promptTemplate, ...input }: TriggerInput): PublishedTrigger {
    if (!name.trim()) throw new Error('A trigger name is required.');
    // Comes before anything is stored: if it throws, no trigger, audit entry or relay registration
    // is left behind.
    assertWorkflowRunnable(input.workflowId, enabled);
    // The id has 16 hex digits and stays for good; the secret is separate, so that `rotate` can
    // replace it alone. A template of blanks is stored as null.
    const trigger = webhookTriggerRepo.create({
      ...input,
      id: randomBytes(8).toString('hex'),
      secret: newToken(),
      name: name.trim(),
      enabled,
      promptTemplate: promptTemplate?.trim() || null,
    });
    // Only these two go to the audit and the log; the secret would let its reader send deliveries.
    const { id, provider } = trigger;
    recordAudit({ action: 'Webhook Trigger Created', newValue: { id, provider } });
    log.info('Webhook trigger created', { id, provider });
    // Not awaited: the caller gets the trigger without waiting for the relay.
    webhookRelayClient.registerTrigger(trigger).catch(warn('Relay trigger registration failed'));
    return withUrl(trigger);
  },

  /** Null when there is no such trigger. */
  update(id: string, patch: Partial<TriggerInput>): PublishedTrigger | null {
    const stored = webhookTriggerRepo.get(id);
    if (!stored) return null;
    const { name, promptTemplate } = patch;
    // The state after the patch, not before: a patch without `enabled` keeps what is stored.
    const isOn = patch.enabled ?? stored.enabled;
    // One whose workflow has gone can still be switched off.
    if (isOn || patch.workflowId) {
      // Checks the workflow that will hold after the patch. With `{ enabled: false }` alone this
      // is skipped; with a new workflow it runs even for a trigger that is off.
      assertWorkflowRunnable(patch.workflowId ?? stored.workflowId, isOn);
    }
    // An absent template stays undefined, while null or blank text becomes null: '  ' is trimmed
    // to '' and then replaced.
    const trigger = webhookTriggerRepo.update(id, {
      ...patch,
      name: name?.trim(),
      promptTemplate: promptTemplate === undefined ? undefined : promptTemplate?.trim() || null,
    });
    if (!trigger) return null;
    webhookRelayClient.registerTrigger(trigger).catch(warn('Relay trigger update failed'));
    return withUrl(trigger);
  },

  /** The tasks that it started stay. */
  remove(id: string): void {
    // Runs while the trigger is still stored; the steps after it clear what else is kept under the
    // id.
    endRegistration(id);
    webhookTriggerRepo.remove(id);
    signatureSettings.remove(id);
    webhookDeliveryStore.clearDeliveries(id);
    admittedChats.forget(id);
    publishSettings.forgetHook(id);
    void webhookRelayClient.deregisterTrigger(id);
    recordAudit({ action: 'Webhook Trigger Deleted', oldValue: { id } });
  },

  /** Gives the trigger a new address, and tells the service of it. The old one ends at once. */
  async rotate(id: string): Promise<PublishedTrigger | null> {
    // The secret is the token in the address, so storing a new one is what ends the old address.
    const trigger = webhookTriggerRepo.update(id, { secret: newToken() });
    if (!trigger) return null;
    // Awaited, unlike in `create`, so the relay has answered or failed before the provider is
    // registered again. Neither failure stops the method: the new address is returned in any case.
    await webhookRelayClient
      .registerTrigger(trigger, { rotateSecret: true })
      .catch(warn('Relay secret rotation failed'));
    await registerAgain(id).catch(warn('Provider re-registration after rotate failed'));
    return withUrl(trigger);
  },

  /** A delivery that the relay held, for a trigger that it knows by id. */
  async handleRelayIncoming(
    triggerId: string,
    { headers, receivedAt, ...request }: WebhookRequest & { readonly receivedAt?: string },
  ): Promise<IncomingWebhookResult> {
    const trigger = webhookTriggerRepo.get(triggerId);
    if (!trigger) return failure('Unknown relay trigger.');
    // `receivedAt` was taken out above, so it travels beside the delivery and not as part of it.
    const delivery = { ...request, headers: inLowerCase(headers) };
    return handleIncoming(trigger.secret, delivery, { relayed: { receivedAt } });
  },

  /** Starts a real task with the sample of the service. */
  async test(id: string): Promise<IncomingWebhookResult> {
    const trigger = webhookTriggerRepo.get(id);
    if (!trigger) return failure('Trigger not found.');
    return handleIncoming(trigger.secret, samplePayload(trigger.provider), { test: true });
  },

  /** The same with a delivery that the user wrote, and what Orvane read in it. */
  async simulate(
    id: string,
    { body = null, headers = {}, raw }: Partial<WebhookRequest> = {},
  ): Promise<SimulatedDelivery> {
    const trigger = webhookTriggerRepo.get(id);
    if (!trigger) return { ...failure('Trigger not found.'), latencyMs: 0 };
    // Raw text goes before a body that is a string: `{ body: 'hi' }` gives 'hi', and `{ body:
    // 'hi', raw: 'a' }` gives 'a'.
    const text = raw ?? (typeof body === 'string' ? body : '');
    // Without body and text, the sample of the service is used, and any given headers are dropped
    // with it. An empty string as body still counts as the user's own.
    const isOwn = body !== null || text !== '';
    const request = isOwn
      ? { body, headers: inLowerCase(headers), raw: text }
      : samplePayload(trigger.provider);
    const begun = performance.now();
    const result = await handleIncoming(trigger.secret, request, { test: true });
    // Covers the handling alone, as the reading below comes after it.
    const latencyMs = Math.round(performance.now() - begun);
    // Read from the same request, whether or not the handling succeeded. When nothing can be read,
    // the two extracted fields are left out.
    const message = parseWebhook(trigger.provider, request, trigger.payloadPaths);
    return {
      ...result,
      latencyMs,
      ...(message && { extractedText: message.text, extractedSender: message.sender }),
    };
  },

  /** Newest first, of one trigger or of all. */
  deliveries: (triggerId?: string, limit?: number): WebhookDelivery[] =>
    webhookDeliveryStore.list(triggerId, limit),

  clearDeliveries: (triggerId?: string): void => webhookDeliveryStore.clearDeliveries(triggerId),

  /** Tries a delivery again that failed, without asking once more who sent it. */
  async retryDelivery(id: string): Promise<IncomingWebhookResult> {
    // Hides the logger of the same name within this method. The entry found here tells the number
    // of attempts, the dead letter holds the request; a retry needs both.
    const log = webhookDeliveryStore.list(undefined, MAX_DELIVERIES);
    const delivery = log.find((entry) => entry.id === id);
    const letter = webhookDeliveryStore.deadLetter(id);
    if (!delivery || !letter) return failure('Dead-letter delivery not found.');
    if (delivery.attempts >= MOST_DELIVERY_ATTEMPTS)
      return failure('Maximum retry attempts reached.');
    // Looked up anew for its present secret, as the address may have been rotated since the
    // delivery failed.
    const trigger = webhookTriggerRepo.get(letter.triggerId);
    if (!trigger) return failure('The webhook trigger no longer exists.');
    return handleIncoming(trigger.secret, letter.request, { retried: delivery });
  },

  /** What each trigger lacks. */
  health(): WebhookTriggerHealth[] {
    // Read once for all triggers and then divided among them. Filtering keeps the order, on which
    // `triggerHealth` relies for the latest delivery.
    const log = webhookDeliveryStore.list(undefined, MAX_DELIVERIES);
    return webhookTriggerRepo.list().map((trigger) => {
      const own = log.filter(({ triggerId }) => triggerId === trigger.id);
      return triggerHealth(trigger, own);
    });
  },

  /** Sets how deliveries prove who sent them. Fails with a sentence for the user. */
  configureSecurity(id: string, input: SecurityInput): WebhookSecurityStatus {
    const trigger = webhookTriggerRepo.get(id);
    if (!trigger) throw new Error('Trigger not found.');
    const status = signatureSettings.configure(id, trigger.provider, input);
    // Records the resulting mode only, not the input, which may hold a secret.
    recordAudit({ action: 'Webhook Signature Configured', newValue: { id, mode: status.mode } });
    return status;
  },
};

/** `deliveries` are those of the trigger, the newest first. */
function triggerHealth(
  { id, provider, enabled }: WebhookTrigger,
  deliveries: readonly WebhookDelivery[],
): WebhookTriggerHealth {
  const signature = signatureSettings.status(id, provider);
  const deadLetterCount = deliveries.filter(({ status }) => status === 'dead-letter').length;
  const isConnected = webhookTriggerRepo.hasCredentials(id);
  // Counts as set up by hand when signatures are configured and the guide of the service offers no
  // registration. Stored credentials take precedence over this in the next line.
  const isManual = signature.configured && !WEBHOOK_SERVICES[provider].guide.registerLabel;
  const subscription = isConnected ? 'connected' : isManual ? 'manual' : 'not-configured';
  // One dead letter is enough to spoil it: a connected trigger with configured signatures and a
  // count of 1 gets 'attention'. Being switched off overrides both states below, though the count
  // is still reported.
  const isFine = signature.configured && subscription !== 'not-configured' && !deadLetterCount;
  return {
    triggerId: id,
    signature,
    subscription: enabled ? subscription : 'disabled',
    status: enabled ? (isFine ? 'healthy' : 'attention') : 'disabled',
    lastDeliveryAt: deliveries[0]?.updatedAt ?? null,
    lastDeliveryStatus: deliveries[0]?.status ?? null,
    deadLetterCount,
  };
}

/** As the names of headers arrive here, however they are written elsewhere. */
const inLowerCase = (headers: WebhookRequest['headers']): WebhookRequest['headers'] =>
  Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));

/**
 * Gives 40 hex digits, all of which the path pattern of the webhook server accepts.
 */
const newToken = () => randomBytes(20).toString('hex');

const failure = (reason: string): IncomingWebhookResult => ({ ok: false, created: false, reason });
