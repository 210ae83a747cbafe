/*
 * Exercises the settings against a temporary database: what a fresh profile reads, how updates are
 * cleaned before they are stored, and what unreadable text turns into. Most checks go in through
 * updateSettings and come out through getSettings, so writing and reading are tested as a pair.
 * The later tests follow what hangs on a setting: the retrieval epoch and the listeners of the
 * embedding model, the agent policy of a provider, and the question before quitting.
 */
import { join } from 'node:path';

import { expect, test, vi } from 'vitest';

import { DEFAULT_ACCESSIBILITY_PREFERENCES } from '#shared/accessibility';
import { DEFAULT_AGENT_POLICY } from '#shared/agent/policy';
import { DEFAULT_GOVERNANCE_POLICY } from '#shared/governance/governance-policy';
import type { SettingsUpdate } from '#shared/settings/app-settings';

import { useTemporaryDatabase } from '../database/database.fixture';
import { settingsRepo } from '../database/repos/settings-repo';
import {
  getAgenticPolicyForProvider,
  getDefaultAgenticPolicy,
  setAgenticPolicyForProvider,
} from '../policy/stored-policies';
import { getRetrievalEpoch } from './retrieval-epoch';
import {
  getSettings,
  isQuitConfirmationEnabled,
  onEmbeddingModelChanged,
  setQuitConfirmationEnabled,
  updateSettings,
} from './settings';

const folder = useTemporaryDatabase();

test('a new profile heals nothing by itself, tells nobody, and keeps what is needed', () => {
  // Nothing is stored for workspaceRoot here, so getSettings fills it from the application paths,
  // which lie in the temporary folder.
  expect(getSettings()).toMatchObject({
    workspaceRoot: join(folder, 'workspaces'),
    selfHealingEnabled: false,
    confirmBeforeQuit: true,
    autoSyncEnabled: false,
    logRetentionDays: 90,
    workspaceRetentionDays: 30,
    backupRetentionDays: 30,
    emailProviders: [],
    webhookProviders: [],
    toolchainAutoProvision: 'ask',
    agenticPolicy: DEFAULT_AGENT_POLICY,
    governancePolicy: DEFAULT_GOVERNANCE_POLICY,
  });
});

// Each row is an update and the part of the settings that must follow. Numbers are held in their
// range, not refused: 500 context tokens become 1000, 3,000,000 become 2,000,000, and 5000.9 loses
// its fraction. Zero days of log retention is a value of its own and does not turn into the
// default 90. Unknown choices such as the theme 'dark' end as the default.
test.each<[SettingsUpdate, object]>([
  [
    { theme: 'orvane-ruby', themeMode: 'light' },
    { theme: 'orvane-ruby', themeMode: 'light' },
  ],
  [
    { theme: 'dark', font: 'comic' },
    { theme: 'orvane-brand', font: 'inter' },
  ],
  [
    { maxContextTokens: 500, maxRepairAttempts: -1 },
    { maxContextTokens: 1000, maxRepairAttempts: 0 },
  ],
  [
    { maxContextTokens: 3_000_000, maxRepairAttempts: 25 },
    { maxContextTokens: 2_000_000, maxRepairAttempts: 20 },
  ],
  [
    { maxContextTokens: 5000.9, logRetentionDays: 0 },
    { maxContextTokens: 5000, logRetentionDays: 0 },
  ],
  [
    { selfHealingEnabled: true, telemetryEnabled: false },
    { selfHealingEnabled: true, telemetryEnabled: false },
  ],
  [
    { git: { authorName: ' Ada ', authorEmail: ' ', defaultBranch: 'trunk' } },
    { git: { authorName: 'Ada', authorEmail: 'bot@orvane.invalid', defaultBranch: 'trunk' } },
  ],
  [
    { toolchainNodePath: '/opt/node', buildSandboxMode: 'cloud' },
    { toolchainNodePath: '/opt/node', buildSandboxMode: 'auto' },
  ],
  [
    { agenticPolicy: { ...DEFAULT_AGENT_POLICY, commandPolicy: 'none' } },
    { agenticPolicy: { ...DEFAULT_AGENT_POLICY, commandPolicy: 'none' } },
  ],
])('after %j', (update, expected) => {
  expect(updateSettings(update)).toMatchObject(expected);
  // The second read shows that the cleaned value lies in the table and was not just handed back.
  expect(getSettings()).toMatchObject(expected);
});

test('what is left out stays, and null clears', () => {
  updateSettings({
    theme: 'orvane-ruby',
    toolchainNodePath: '/opt/node',
    git: { authorName: 'Ada', authorEmail: 'ada@example.org', defaultBranch: 'main' },
  });
  // Emptiness means different things to different fields: an empty theme and a null git leave what
  // was stored, while null for toolchainNodePath clears it.
  const after = updateSettings({ theme: '', toolchainNodePath: null, git: null });
  expect(after).toMatchObject({
    theme: 'orvane-ruby',
    toolchainNodePath: null,
    git: { authorName: 'Ada' },
  });
});

test('stored text that makes no sense reads as the default', () => {
  for (const key of [
    'app.accessibility.v1',
    'engine.maxContextTokens',
    'retention.logs',
    'notifications.email',
    'notifications.emailProviders',
    'agent.policy',
    'git.config',
  ]) {
    // Written straight to the repository, past the cleaning that updateSettings does. The text is
    // neither a number nor valid JSON, so each reader has to fall back by itself and none may
    // throw.
    settingsRepo.set(key, '{nonsense');
  }
  expect(getSettings()).toMatchObject({
    accessibility: DEFAULT_ACCESSIBILITY_PREFERENCES,
    maxContextTokens: 100_000,
    logRetentionDays: 90,
    email: null,
    emailProviders: [],
    agenticPolicy: DEFAULT_AGENT_POLICY,
    git: { authorName: 'Orvane Bot' },
  });
});

test('only a real change of the embedding model is announced', () => {
  const listener = vi.fn();
  const remove = onEmbeddingModelChanged(listener);
  // A blank name reads as no model. That equals the state before, so changeSettings marks no
  // epoch.
  updateSettings({ embeddingModel: ' ' });
  expect(getRetrievalEpoch()).toBeNull();
  updateSettings({ embeddingModel: 'bge' });
  expect(getRetrievalEpoch()).toMatch(/Z$/);
  // Trimmed, this is the stored 'bge' again, so the listener must stay silent.
  updateSettings({ embeddingModel: ' bge ' });
  updateSettings({ embeddingModel: null });
  remove();
  // The model does change here, but the listener is already removed.
  updateSettings({ embeddingModel: 'other' });
  // Five updates lead to two calls: null to 'bge', and 'bge' to null.
  expect(listener.mock.calls).toEqual([['bge'], [null]]);
});

test('an agent without a policy of its own follows the default one', () => {
  updateSettings({ agenticPolicy: { ...DEFAULT_AGENT_POLICY, approvalMode: 'review' } });
  expect(getAgenticPolicyForProvider('PV1')).toEqual(getDefaultAgenticPolicy());
  expect(getAgenticPolicyForProvider('PV1').approvalMode).toBe('review');
  // A partial policy is completed from DEFAULT_AGENT_POLICY, not from the stored default, whose
  // approvalMode was set to 'review' above.
  setAgenticPolicyForProvider('PV1', { commandPolicy: 'any' });
  expect(getAgenticPolicyForProvider('PV1')).toEqual({
    ...DEFAULT_AGENT_POLICY,
    commandPolicy: 'any',
  });
  // Without a provider the stored default is read, and the policy of PV1 has not touched it.
  expect(getAgenticPolicyForProvider().approvalMode).toBe('review');
});

test('the question before quitting can be turned off and on', () => {
  // Off goes first, because true is also the default and would prove little by itself.
  setQuitConfirmationEnabled(false);
  expect(isQuitConfirmationEnabled()).toBe(false);
  setQuitConfirmationEnabled(true);
  expect(isQuitConfirmationEnabled()).toBe(true);
});
