/**
 * Supplies made-up settings for two looks of the notification channels page: a light one with two
 * emails and three webhooks, and a dark one with none. The index picks each item's name and flags,
 * so the filled look mixes active and inactive destinations, with and without a password.
 */
const email = (index) => ({
  id: `email-${index}`,
  name: ['Operations mailbox', 'Alerts'][index],
  enabled: index === 0,
  host: 'smtp.example.com',
  port: 587,
  username: 'orvane',
  secure: index === 0,
  from: 'orvane@example.com',
  to: 'team@example.com',
  hasPassword: index === 0,
});
const webhook = (index) => ({
  id: `webhook-${index}`,
  name: ['Release channel', 'On-call', 'Audit trail'][index],
  type: ['slack', 'teams', 'webhook'][index],
  enabled: index < 2,
  defaultChannel: index === 0 ? '#releases' : '',
  hasUrl: true,
});
const settings = (emails, webhooks, themeMode) => ({
  'settings:get': () => ({
    themeMode,
    emailProviders: Array.from({ length: emails }, (_, index) => email(index)),
    webhookProviders: Array.from({ length: webhooks }, (_, index) => webhook(index)),
  }),
});

export const address = '/workflows/notification-channels?returnTo=%2Fsettings';

export const looks = {
  content: { answers: settings(2, 3, 'light') },
  empty: { answers: settings(0, 0, 'dark') },
};
