import type { WebhookProvider } from '#shared/records/webhook';

/** Where the answer to a message goes: a run finds it in its parameters, as `channel`. */
export interface ChatReplyContext {
  readonly provider: WebhookProvider;
  readonly triggerId: string;
  readonly sender: string;
  /** Empty when the service names no chat. */
  readonly chatId: number | string;
  readonly messageId?: number;
}
