/** The older secrets of the single notification accounts. */
export const SECRET_KEYS = {
  emailPassword: 'secret.email.password',
  slackWebhook: 'secret.slack.webhook',
  slackBotToken: 'secret.slack.botToken',
} as const;

/** Where lies what is no single setting. Everything under "secret." is encrypted. */
export const KEYS = {
  email: 'notifications.email',
  slack: 'notifications.slack',
  ...SECRET_KEYS,
  emailProviders: 'notifications.emailProviders',
  webhookProviders: 'notifications.webhookProviders',
  /** When the way in which knowledge is found last changed. */
  retrievalEpoch: 'knowledge.retrievalEpoch',
} as const;
