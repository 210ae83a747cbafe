/*
 * Builds the webhook relay client through `standIn`, with a `stop` that does nothing.
 */
import { standIn } from '../standin';

export const webhookRelayClient = standIn('The webhook relay', () => ({
  stop(): void {},
}));
