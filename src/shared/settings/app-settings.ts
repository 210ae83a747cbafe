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

/** A setting with its key in the settings table. */
const stored = <Field extends object>(key: string, field: Field) => ({ ...field, key });

/** Every setting that is one stored text: where it lies, how it is read, and its default. */
export const SETTING_FIELDS = {
  theme: stored('app.theme', look(VALID_THEME_NAMES, DEFAULT_APPEARANCE.theme)),
  themeMode: stored('app.themeMode', look(THEME_MODES, DEFAULT_APPEARANCE.themeMode)),
  font: stored('app.font', look(FONT_FAMILIES, DEFAULT_APPEARANCE.font)),
  fontSize: stored('app.fontSize', look(FONT_SIZES, DEFAULT_APPEARANCE.fontSize)),
  accessibility: stored('app.accessibility.v1', record(normalizeAccessibilityPreferences)),
  /** Empty until the user chooses one: the managed workspaces folder then. */
  workspaceRoot: stored('app.workspaceRoot', text),
  maxContextTokens: stored(
    'engine.maxContextTokens',
    wholeNumber(ENGINE_DEFAULTS.maxContextTokens, { from: 1000, to: 2_000_000 }),
  ),
  maxRepairAttempts: stored(
    'engine.maxRepairAttempts',
    wholeNumber(ENGINE_DEFAULTS.maxRepairAttempts, { from: 0, to: 20 }),
  ),
  selfHealingEnabled: stored('automation.selfHealing.enabled', flag(false)),
  /** Counts what is used, on this machine only. */
  telemetryEnabled: stored('app.telemetry.enabled', flag(true)),
  confirmBeforeQuit: stored('app.confirmBeforeQuit', flag(true)),
  /** Keeps e-mail addresses and phone numbers in the results of connectors from the model. */
  maskContactDetailsForModel: stored('privacy.maskContactDetailsForModel', flag(false)),
  autoSyncEnabled: stored('sync.autoSync.enabled', flag(false)),
  logRetentionDays: stored('retention.logs', number(RETENTION.logsDays)),
  workspaceRetentionDays: stored('retention.workspaces', number(RETENTION.workspaceDays)),
  backupRetentionDays: stored('retention.backups', number(RETENTION.backupDays)),
  git: stored('git.config', record(normalizeGitIdentity)),
  toolchainNodePath: stored('toolchain.nodePath', optionalText),
  toolchainPythonPath: stored('toolchain.pythonPath', optionalText),
  toolchainJavaPath: stored('toolchain.javaPath', optionalText),
  /** Whether missing toolchains are installed without a question. */
  toolchainAutoProvision: stored(
    'toolchain.autoProvision',
    choice(['ask', 'always', 'never'], 'ask'),
  ),
  embeddingModel: stored('knowledge.embeddingModel', {
    ...optionalText,
    write: (model: string | null) => model?.trim() ?? '',
  }),
  buildSandboxMode: stored('build.sandbox.mode', choice(SANDBOX_MODES, 'auto')),
  buildSandboxEngine: stored('build.sandbox.engine', choice(SANDBOX_ENGINES, 'auto')),
  buildSandboxImage: stored('build.sandbox.image', optionalText),
  buildSandboxMemory: stored('build.sandbox.memory', optionalText),
  buildSandboxCpus: stored('build.sandbox.cpus', optionalText),
  agenticPolicy: stored('agent.policy', record(normalizeAgentPolicy)),
  governancePolicy: stored('governance.policy.v1', record(normalizeGovernancePolicy)),
};

type Fields = typeof SETTING_FIELDS;
export type FieldName = keyof Fields;
export const FIELD_NAMES = Object.keys(SETTING_FIELDS) as FieldName[];

export type FieldValues = { readonly [Name in FieldName]: ReturnType<Fields[Name]['read']> };
export type FieldInputs = { readonly [Name in FieldName]: Parameters<Fields[Name]['write']>[0] };

/** The settings of what is stored, by key. What is missing has its default. */
export function readSettingFields(stored: Readonly<Record<string, string>>): FieldValues {
  const values = FIELD_NAMES.map((name) => {
    const { key, read } = SETTING_FIELDS[name];
    return [name, read(stored[key])];
  });
  return Object.fromEntries(values);
}

/** The settings of a profile. They never hold a secret. */
export type AppSettings = FieldValues & NotificationSettings;

/** A change of some settings. What is left out stays as it is. */
export type SettingsUpdate = Partial<FieldInputs> & NotificationUpdate;
