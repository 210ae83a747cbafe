import { normalizeAccessibilityPreferences } from '#shared/accessibility';
import { normalizeAgentPolicy } from '#shared/agent/policy';
import {
  DEFAULT_APPEARANCE,
  FONT_FAMILIES,
  FONT_SIZES,
  THEME_MODES,
  VALID_THEME_NAMES,
} from '#shared/appearance';
import { ENGINE_DEFAULTS, RETENTION } from '#shared/engine-defaults';
import { normalizeGovernancePolicy } from '#shared/governance/governance-policy';
import { normalizeGitIdentity } from '#shared/settings/git-identity';
import type {
  NotificationSettings,
  NotificationUpdate,
} from '#shared/settings/notification-accounts';
import {
  choice,
  flag,
  number,
  optionalText,
  record,
  text,
  wholeNumber,
} from '#shared/settings/stored-fields';
import { SANDBOX_ENGINES, SANDBOX_MODES } from '#shared/toolchains/sandbox';

/** A choice that an empty text does not replace. A name that only a later version knows survives. */
const look = <Choice extends string>(choices: readonly Choice[], fallback: Choice) => ({
  ...choice(choices, fallback),
  write: text.write,
});

/** Every setting that is one stored text, with its default. */
export const SETTING_FIELDS = {
  theme: look(VALID_THEME_NAMES, DEFAULT_APPEARANCE.theme),
  themeMode: look(THEME_MODES, DEFAULT_APPEARANCE.themeMode),
  font: look(FONT_FAMILIES, DEFAULT_APPEARANCE.font),
  fontSize: look(FONT_SIZES, DEFAULT_APPEARANCE.fontSize),
  accessibility: record(normalizeAccessibilityPreferences),
  /** Empty until the user chooses one: the managed workspaces folder then. */
  workspaceRoot: text,
  maxContextTokens: wholeNumber(ENGINE_DEFAULTS.maxContextTokens, { from: 1000, to: 2_000_000 }),
  maxRepairAttempts: wholeNumber(ENGINE_DEFAULTS.maxRepairAttempts, { from: 0, to: 20 }),
  selfHealingEnabled: flag(false),
  /** Counts what is used, on this machine only. */
  telemetryEnabled: flag(true),
  confirmBeforeQuit: flag(true),
  /** Keeps e-mail addresses and phone numbers in the results of connectors from the model. */
  maskContactDetailsForModel: flag(false),
  autoSyncEnabled: flag(false),
  logRetentionDays: number(RETENTION.logsDays),
  workspaceRetentionDays: number(RETENTION.workspaceDays),
  backupRetentionDays: number(RETENTION.backupDays),
  git: record(normalizeGitIdentity),
  toolchainNodePath: optionalText,
  toolchainPythonPath: optionalText,
  toolchainJavaPath: optionalText,
  /** Whether missing toolchains are installed without a question. */
  toolchainAutoProvision: choice(['ask', 'always', 'never'], 'ask'),
  embeddingModel: { ...optionalText, write: (model: string | null) => model?.trim() ?? '' },
  buildSandboxMode: choice(SANDBOX_MODES, 'auto'),
  buildSandboxEngine: choice(SANDBOX_ENGINES, 'auto'),
  buildSandboxImage: optionalText,
  buildSandboxMemory: optionalText,
  buildSandboxCpus: optionalText,
  agenticPolicy: record(normalizeAgentPolicy),
  governancePolicy: record(normalizeGovernancePolicy),
};

type Fields = typeof SETTING_FIELDS;
export type FieldName = keyof Fields;

export type FieldValues = { readonly [Name in FieldName]: ReturnType<Fields[Name]['read']> };
export type FieldInputs = { readonly [Name in FieldName]: Parameters<Fields[Name]['write']>[0] };

/** The settings of a profile. They never hold a secret. */
export type AppSettings = FieldValues & NotificationSettings;

/** A change of some settings. What is left out stays as it is. */
export type SettingsUpdate = Partial<FieldInputs> & NotificationUpdate;
