import {
  MINUTE,
  SECOND,
  answers,
  carries,
  commandGroup,
  eventGroup,
  takes,
} from '#shared/commands/declare';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import type { ConnectorWebhookTemplate } from '#shared/records/connector-package';
import {
  type IncomingWebhookResult,
  type PublishedTrigger,
  type ServiceAnswer,
  type SimulatedDelivery,
  WEBHOOK_PROVIDERS,
  type WebhookDelivery,
  type WebhookInfo,
  type WebhookSecurityStatus,
  type WebhookTriggerHealth,
} from '#shared/records/webhook';
import { SIGNATURE_TOLERANCE } from '#shared/triggers/signature-modes';

export const events = eventGroup({
  /** Something came for a trigger, or its mailbox was read with another outcome than before. */
  triggerActivity: carries<void>(),
});

/** Webhook triggers and their deliveries. */
export const commands = commandGroup('webhook', {
  info: {},
  list: {},
  create: {},
  update: {},
  remove: {},
  rotate: { timeLimit: 2 * MINUTE, slowAfter: 30 * SECOND },
  test: { slowAfter: 15 * SECOND },
  simulate: {},
  register: { timeLimit: 2 * MINUTE, slowAfter: 30 * SECOND },
  diagnose: { timeLimit: MINUTE, slowAfter: 30 * SECOND },
  disconnect: {},
  health: {},
  deliveries: {},
  // Fetches the files of a message first.
  retryDelivery: { timeLimit: 10 * MINUTE, slowAfter: MINUTE },
  clearDeliveries: {},
  configureSecurity: {},
  connectorTemplates: {},
});

const triggerSchema = () =>
  z.object({
    name: z.string(),
    provider: z.enum(WEBHOOK_PROVIDERS),
    workflowId: z.string(),
    enabled: z.boolean().optional(),
    promptTemplate: z.string().nullish(),
    /** Where the body of a delivery holds each part of the message, as dotted paths. */
    payloadPaths: z
      .object({
        text: z.string().optional(),
        sender: z.string().optional(),
        chatId: z.string().optional(),
      })
      .nullish(),
  });

/** What the user enters to connect a service. */
const credentialsSchema = () =>
  z.object({ id: z.string(), credentials: z.record(z.string(), z.string()) });

const securitySchema = () =>
  z.object({
    id: z.string().min(1),
    mode: z
      .enum([
        'url-token',
        'generic-sha256',
        'github-sha256',
        'slack-v0',
        'telegram-token',
        'discord-ed25519',
        'connector-hmac-sha256',
      ])
      .optional(),
    /** What both sides sign with, or the public key of the service. */
    secret: z.string().max(1000),
    toleranceSeconds: z
      .int()
      .min(SIGNATURE_TOLERANCE.least)
      .max(SIGNATURE_TOLERANCE.most)
      .optional(),
    headerName: z.string().max(100).optional(),
    signaturePrefix: z.string().max(40).optional(),
    encoding: z.enum(['hex', 'base64']).optional(),
    timestampHeader: z.string().max(100).optional(),
  });

export const contracts = () => ({
  info: answers<WebhookInfo>(),
  /** Newest first. */
  list: answers<readonly PublishedTrigger[]>(),
  create: takes(triggerSchema).answers<PublishedTrigger>(),
  /** Null when there is no such trigger. */
  update: takes(() =>
    z.object({ id: z.string(), patch: triggerSchema().partial() }),
  ).answers<PublishedTrigger | null>(),
  remove: takes(idSchema).answers<{ readonly id: string }>(),
  /** Gives the trigger a new address. The old one stops working at once. */
  rotate: takes(idSchema).answers<PublishedTrigger | null>(),
  /** Starts a real task with a sample message. */
  test: takes(idSchema).answers<IncomingWebhookResult>(),
  simulate: takes(() =>
    z.object({
      id: z.string(),
      payload: z.unknown().optional(),
      headers: z.record(z.string(), z.string()).optional(),
      raw: z.string().optional(),
    }),
  ).answers<SimulatedDelivery>(),
  /** Tells the service where to send its events. */
  register: takes(credentialsSchema).answers<ServiceAnswer>(),
  /** Asks the service whether its events arrive. */
  diagnose: takes(credentialsSchema).answers<ServiceAnswer>(),
  /** Forgets the credentials. The trigger keeps its address. */
  disconnect: takes(idSchema).answers<PublishedTrigger | null>(),
  health: answers<readonly WebhookTriggerHealth[]>(),
  /** Newest first, of one trigger or of all. */
  deliveries: takes(() =>
    z
      .object({ triggerId: z.string().optional(), limit: z.int().min(1).max(300).optional() })
      .optional(),
  ).answers<readonly WebhookDelivery[]>(),
  retryDelivery: takes(() =>
    z.object({ deliveryId: z.string().min(1) }),
  ).answers<IncomingWebhookResult>(),
  clearDeliveries: takes(() => z.object({ triggerId: z.string().optional() }).optional()).answers<{
    readonly ok: true;
  }>(),
  configureSecurity: takes(securitySchema).answers<WebhookSecurityStatus>(),
  /** What installed connectors know about the deliveries of their services. */
  connectorTemplates: answers<readonly ConnectorWebhookTemplate[]>(),
});
