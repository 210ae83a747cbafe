import { SECOND, answers, commandGroup, eventGroup, notYet } from '#shared/commands/declare';
import type { ConnectorWebhookTemplate } from '#shared/records/connector-package';

export const events = eventGroup({});

/** Webhook triggers and their deliveries. */
export const commands = commandGroup('webhook', {
  info: {},
  list: {},
  create: {},
  update: {},
  remove: {},
  rotate: {},
  test: { slowAfter: 15 * SECOND },
  simulate: {},
  register: {},
  diagnose: {},
  disconnect: {},
  health: {},
  deliveries: {},
  retryDelivery: {},
  clearDeliveries: {},
  configureSecurity: {},
  connectorTemplates: {},
});

export const contracts = () => ({
  info: notYet('The webhook trigger'),
  list: notYet('The webhook trigger'),
  create: notYet('The webhook trigger'),
  update: notYet('The webhook trigger'),
  remove: notYet('The webhook trigger'),
  rotate: notYet('The webhook trigger'),
  test: notYet('The webhook trigger'),
  simulate: notYet('The webhook trigger'),
  register: notYet('The webhook trigger'),
  diagnose: notYet('The webhook trigger'),
  disconnect: notYet('The webhook trigger'),
  health: notYet('The webhook trigger'),
  deliveries: notYet('The webhook trigger'),
  retryDelivery: notYet('The webhook trigger'),
  clearDeliveries: notYet('The webhook trigger'),
  configureSecurity: notYet('The webhook trigger'),
  /** What installed connectors know about the deliveries of their services. */
  connectorTemplates: answers<readonly ConnectorWebhookTemplate[]>(),
});
