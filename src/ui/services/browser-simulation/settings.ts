import { DEFAULT_ACCESSIBILITY_PREFERENCES } from '#shared/accessibility';
import { DEFAULT_AGENT_POLICY } from '#shared/agent/policy';
import { DEFAULT_GOVERNANCE_POLICY } from '#shared/governance/governance-policy';
import type { AppSettings } from '#shared/settings/app-settings';

export const simulatedSettings = (): AppSettings => ({
  theme: 'orvane-default',
  themeMode: 'dark',
  font: 'inter',
  fontSize: 'default',
  accessibility: DEFAULT_ACCESSIBILITY_PREFERENCES,
  workspaceRoot: '',
  maxContextTokens: 4096,
  maxRepairAttempts: 3,
  selfHealingEnabled: false,
  telemetryEnabled: true,
  confirmBeforeQuit: true,
  autoSyncEnabled: false,
  logRetentionDays: 7,
  workspaceRetentionDays: 7,
  backupRetentionDays: 7,
  email: null,
  slack: null,
  emailProviders: [],
  webhookProviders: [],
  git: { authorName: 'Sam', authorEmail: 'sam@office.example', defaultBranch: 'main' },
  toolchainNodePath: null,
  toolchainPythonPath: null,
  toolchainJavaPath: null,
  toolchainAutoProvision: 'ask',
  embeddingModel: null,
  buildSandboxMode: 'auto',
  buildSandboxEngine: 'auto',
  buildSandboxImage: null,
  buildSandboxMemory: null,
  buildSandboxCpus: null,
  agenticPolicy: DEFAULT_AGENT_POLICY,
  governancePolicy: { ...DEFAULT_GOVERNANCE_POLICY },
});
