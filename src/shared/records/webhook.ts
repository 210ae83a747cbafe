import type { SignatureMode } from '#shared/triggers/signature-modes';

/** The services whose deliveries Orvane understands; `generic` stands for all others. */
export const WEBHOOK_PROVIDERS = ['generic', 'slack', 'telegram', 'github', 'discord'] as const;
export type WebhookProvider = (typeof WEBHOOK_PROVIDERS)[number];

/** Where to find each field in the body of a delivery, as dotted paths. */
export type PayloadPaths = Readonly<Partial<Record<'text' | 'sender' | 'chatId', string>>>;

/** An address at which chat and repository events start tasks. */
export interface WebhookTrigger {
  readonly id: string;
  readonly name: string;
  readonly provider: WebhookProvider;
  /** The last part of the trigger's address. */
  readonly secret: string;
  readonly workflowId: string;
  readonly enabled: boolean;
  readonly promptTemplate: string | null;
  readonly payloadPaths: PayloadPaths | null;
  readonly lastTriggeredAt: string | null;
  readonly createdAt: string;
  readonly updatedAt: string;
}

/** A trigger as windows see it. */
export interface PublishedTrigger extends WebhookTrigger {
  /** Where deliveries go at present. Empty until the relay has given it an address. */
  readonly url: string;
  /** Whether Orvane registers a new address with the service by itself. */
  readonly autoReconnect: boolean;
}

/** One delivery as it arrived. */
export interface WebhookRequest {
  /** By names in lower case. Several values of one header are joined with commas. */
  readonly headers: Readonly<Record<string, string>>;
  /** Null unless the body is JSON and said so. */
  readonly body: unknown;
  /** The body exactly as it came. */
  readonly raw: string;
}

/** What a delivery says, whatever service it came from. */
export interface WebhookMessage {
  readonly text: string;
  readonly sender: string;
  /** Where an answer should go. */
  readonly chatId?: string;
}

/** What became of a delivery. */
export interface IncomingWebhookResult {
  readonly ok: boolean;
  /** Whether it started a task. */
  readonly created: boolean;
  readonly reason?: string;
  readonly taskId?: string;
  readonly taskName?: string;
  /** The HTTP status of the answer, where `ok` does not say it. */
  readonly statusCode?: number;
}

/** What a made-up delivery did, and how Orvane read it. */
export interface SimulatedDelivery extends IncomingWebhookResult {
  readonly latencyMs: number;
  readonly extractedText?: string;
  readonly extractedSender?: string;
}

/** Of a `dead-letter` the request is kept, so that the user can try it again. */
export type DeliveryStatus = 'accepted' | 'ignored' | 'rejected' | 'dead-letter';

/** After so many attempts a delivery can't be tried again. */
export const MOST_DELIVERY_ATTEMPTS = 5;

/** A line of the delivery log. */
export interface WebhookDelivery {
  readonly id: string;
  readonly triggerId: string;
  /** As the trigger was called then. */
  readonly triggerName: string;
  readonly provider: WebhookProvider;
  /** The service's own id of the event. */
  readonly eventId: string | null;
  readonly status: DeliveryStatus;
  readonly test: boolean;
  readonly attempts: number;
  readonly createdAt: string;
  readonly updatedAt: string;
  readonly reason: string | null;
  readonly taskId: string | null;
  readonly taskName: string | null;
}

/** How a trigger checks who sent a delivery. The secret stays in the main process. */
export interface WebhookSecurityStatus {
  readonly triggerId: string;
  readonly mode: SignatureMode;
  readonly configured: boolean;
  readonly toleranceSeconds: number;
}

export interface WebhookTriggerHealth {
  readonly triggerId: string;
  readonly signature: WebhookSecurityStatus;
  /** `manual`: the user entered the address at the service. */
  readonly subscription: 'disabled' | 'connected' | 'not-configured' | 'manual';
  readonly status: 'disabled' | 'attention' | 'healthy';
  readonly lastDeliveryAt: string | null;
  readonly lastDeliveryStatus: DeliveryStatus | null;
  readonly deadLetterCount: number;
}

/** What an action at an outside service led to, in a sentence for the user. */
export interface ServiceAnswer {
  readonly ok: boolean;
  readonly message: string;
}

export interface TunnelStatus {
  readonly status: 'off' | 'starting' | 'on' | 'error';
  readonly url: string | null;
  readonly error: string | null;
  /** It is open at another address than usual, and tries to get the usual one back. */
  readonly reclaiming: boolean;
}

/** How the addresses of triggers can be reached. */
export interface WebhookInfo {
  readonly baseUrl: string;
  readonly localUrl: string;
  readonly mode: 'local' | 'tunnel' | 'relay';
  readonly port: number;
  /** Whether Orvane listens on the port. */
  readonly running: boolean;
  readonly tunnel: TunnelStatus;
  readonly tunnelStableUrl: string | null;
}
