import { type AppSettings, readSettingFields } from '#shared/settings/app-settings';

/** Those of a new profile, but for what a simulated office has chosen. */
export const simulatedSettings = (): AppSettings => ({
  ...readSettingFields({}),
  theme: 'orvane-default',
  maxContextTokens: 4096,
  maxRepairAttempts: 3,
  logRetentionDays: 7,
  workspaceRetentionDays: 7,
  backupRetentionDays: 7,
  email: null,
  slack: null,
  emailProviders: [],
  webhookProviders: [],
  git: { authorName: 'Sam', authorEmail: 'sam@office.example', defaultBranch: 'main' },
});
