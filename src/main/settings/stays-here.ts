/** Words that name a secret, wherever they stand in a key. */
const SECRET = /secret|password|key/;

/** How the keys begin whose values mean something only in the database that they are in. */
const BEGINNINGS = [
  // Who this installation is to others, and how far it has come with them.
  'sync.',
  'webhook.relay.',
  'mcpServer.token',
  'worker.fleet.',
  'workflow.p2pIdentity.',
  'remoteApprovals.tracked',
  'support.watch.',
  // Sealed with the key of this machine.
  'workflow.debug.',
  'webhook.security.',
  'webhook.deliveries.',
  'webhook.deadLetters.',
  'webhook.replay.',
  'webhook.chats.',
  'webhook.ownCommits.',
  'mcp.oauth.',
  'integration.oauth.',
  // Work and its records, which no older or foreign state may replace.
  'workflow.human-work.',
  'workflow.promotion.',
  'configuration.reviews.',
  'governance.policy.decisions.',
  'cost-quality.governance.latest.',
  'cost-quality.governance.v1.damaged.',
  'marketplace.public.',
  'provider.recentErrors.',
  'project.',
  // What this database holds already, and where it came from.
  'backup.',
  'seed.',
  'migration.',
  'connector.',
  'knowledge.retrievalEpoch',
  'dashboards.alertState.',
] as const;

/**
 * Whether a key of the settings table belongs to this profile on this machine alone. No export,
 * import or partial restore carries such a value. A restored database brings its own.
 */
export const staysHere = (key: string): boolean =>
  SECRET.test(key) || BEGINNINGS.some((beginning) => key.startsWith(beginning));
