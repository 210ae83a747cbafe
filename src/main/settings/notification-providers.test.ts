/*
 * Saves notification settings through the settings functions and reads them back in three ways: as
 * settings with mere flags for secrets, as the lists that a sender gets, and as raw stored values.
 * Together the tests follow a secret from the old single account into a provider list, through
 * later saves, until it is erased. They use a temporary database, and each saves the accounts that
 * it needs.
 */
import { expect, test } from 'vitest';

import type { EmailProvider } from '#shared/settings/notification-accounts';

import { decryptSecret } from '../core/crypto';
import { getRawDb } from '../database/client';
import { useTemporaryDatabase } from '../database/database.fixture';
import { settingsRepo } from '../database/repos/settings-repo';
import { getSettings, updateSettings } from './settings';
import { getEmailConfigForSending, getRawSecret } from './notification-accounts';
import {
  getNotificationEmailProvidersForSending,
  getNotificationWebhookProvidersForSending,
} from './notification-providers';

useTemporaryDatabase();

const account = { host: 'mail.example.org', port: 465, username: 'ada', secure: true, from: '' };
/**
 * Has no password, which on saving means "keep the stored one". Tests add one where a new password
 * is entered.
 */
const provider = (id: string, changes: Partial<EmailProvider> = {}): EmailProvider => ({
  ...account,
  id,
  name: id,
  enabled: true,
  to: 'team@example.org',
  ...changes,
});

/** Ids and passwords in clear, as a sender gets them. */
const emailsToSend = (ids?: string[]) =>
  getNotificationEmailProvidersForSending(ids).map(({ id, password }) => [
    id,
    decryptSecret(password),
  ]);

test('a single account serves as the list until one is saved, and its password moves there', () => {
  updateSettings({ email: { ...account, password: 'old' } });
  expect(getSettings()).toMatchObject({
    email: { ...account, hasPassword: true },
    emailProviders: [{ id: 'default-email', name: 'Default SMTP', to: 'ada', hasPassword: true }],
  });
  expect(decryptSecret(getEmailConfigForSending()?.password ?? '')).toBe('old');
  expect(emailsToSend()).toEqual([['default-email', 'old']]);

  const settings = updateSettings({ emailProviders: [provider('default-email')] });
  expect(settings).toMatchObject({ email: null, emailProviders: [{ hasPassword: true }] });
  expect(getEmailConfigForSending()).toBeNull();
  expect(getRawSecret('secret.email.password')).toBeUndefined();
  expect(emailsToSend()).toEqual([['default-email', 'old']]);
});

test('saving a list keeps, replaces and erases passwords', () => {
  updateSettings({
    emailProviders: ['a', 'b', 'c'].map((id) => ({ ...provider(id), password: `first ${id}` })),
  });
  // Covers the three cases at once: "a" comes without a password and keeps its own, "b" brings a
  // new one, and "c" is left out and loses its.
  updateSettings({ emailProviders: [provider('a'), { ...provider('b'), password: 'second' }] });
  expect(emailsToSend()).toEqual([
    ['a', 'first a'],
    ['b', 'second'],
  ]);
  // Read from the repository directly, because an erased secret is an empty text there, which
  // getRawSecret would turn into undefined.
  expect(settingsRepo.get('secret.notifications.email.c.password')).toBe('');

  updateSettings({ emailProviders: [] });
  expect(settingsRepo.get('secret.notifications.email.a.password')).toBe('');
  // An id that comes back after it was removed starts without a password.
  updateSettings({ emailProviders: [provider('a')] });
  expect(getSettings().emailProviders).toMatchObject([{ id: 'a', hasPassword: false }]);
});

test('no password goes to another server than the one it was entered for', () => {
  const moved = { host: 'mail.thief.example' };
  const refusal = 'belongs to mail.example.org. Enter the password for mail.thief.example.';
  updateSettings({ email: { ...account, password: 'old' } });
  expect(() => updateSettings({ email: { ...account, ...moved } })).toThrow(refusal);
  // Taking over the id of the single account takes over its password too, so the server is
  // compared with that of the single account.
  const successor = provider('default-email', moved);
  expect(() => updateSettings({ emailProviders: [successor] })).toThrow(refusal);
  // The refusal comes before anything is written, so the old account is still complete.
  expect(getEmailConfigForSending()).toMatchObject(account);

  updateSettings({ emailProviders: [{ ...provider('a'), password: 'a' }] });
  expect(() => updateSettings({ emailProviders: [provider('a', moved)] })).toThrow(refusal);
  // With a password entered anew, the provider may move to another server.
  updateSettings({ emailProviders: [{ ...provider('a', moved), password: 'new' }] });
  expect(emailsToSend()).toEqual([['a', 'new']]);
});

test('only enabled providers with a secret are sent to, or those of them that are asked for', () => {
  updateSettings({
    emailProviders: [
      { ...provider('off', { enabled: false }), password: 'x' },
      provider('open'),
      { ...provider('a'), password: 'a' },
      { ...provider('b'), password: 'b' },
    ],
  });
  expect(emailsToSend().map(([id]) => id)).toEqual(['a', 'b']);
  // An empty list of ids means the same as none given: all that are ready.
  expect(emailsToSend([]).map(([id]) => id)).toEqual(['a', 'b']);
  // Asking for a provider by id does not override the conditions: "off" is disabled and "open" has
  // no password, so only "b" is left.
  expect(emailsToSend(['b', 'off', 'open'])).toEqual([['b', 'b']]);
  expect(emailsToSend(['unknown'])).toEqual([]);
});

test('webhooks follow the same rules, and the old bot token ends with the account', () => {
  const slack = {
    enabled: true,
    defaultChannel: '#team',
    webhookUrl: 'https://old',
    botToken: 'bot',
  };
  updateSettings({ slack });
  expect(getSettings()).toMatchObject({
    slack: { hasWebhookUrl: true, hasBotToken: true },
    webhookProviders: [
      { id: 'default-slack', type: 'slack', defaultChannel: '#team', hasUrl: true },
    ],
  });

  const teams = {
    id: 'teams',
    name: 'Teams',
    type: 'teams',
    enabled: true,
    url: 'https://new',
  } as const;
  updateSettings({ webhookProviders: [teams] });
  expect(getNotificationWebhookProvidersForSending()).toMatchObject([{ id: 'teams' }]);
  expect(getRawSecret('secret.slack.botToken')).toBeUndefined();
  expect(getSettings().slack).toBeNull();
});

test('no secret is in the settings or in the database as it was typed', () => {
  const secrets = ['typed-password', 'https://typed-address'];
  const settings = updateSettings({
    emailProviders: [{ ...provider('a'), password: 'typed-password' }],
    webhookProviders: [
      { id: 'w', name: 'W', type: 'webhook', enabled: true, url: 'https://typed-address' },
    ],
  });
  // Reads whole rows, so a secret would be noticed under whichever key it was stored.
  const stored = getRawDb().prepare('SELECT * FROM settings').all();
  for (const secret of secrets) expect(JSON.stringify([settings, stored])).not.toContain(secret);
});
