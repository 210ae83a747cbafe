/*
 * Declares the commands through which screens read and change the settings and choose the
 * workspace root, with the input each one takes and the answer it gives. The keys in `commands`
 * match those in `contracts`: the first holds call options such as a time limit, the second the
 * input and answer types. Ordinary settings go through `update`, which answers with the full
 * settings. A root picked by the user comes back as a path or an error, while `setWorkspaceRoot`
 * takes the path to use and reports that a restart is required.
 */
import { MINUTE, answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { agenticPolicySchema } from '#shared/commands/inputs/agent-policy';
import { governancePolicySchema } from '#shared/commands/inputs/governance-policy';
import { z } from '#shared/commands/schema-language';
import type { AppSettings } from '#shared/settings/app-settings';

export const events = eventGroup({});

/** Application settings and the workspace root folder. */
export const commands = commandGroup('settings', {
  get: {},
  update: {},
  pickWorkspaceRoot: { timeLimit: 30 * MINUTE },
  workspaceRootInfo: {},
  setWorkspaceRoot: {},
  restartApp: {},
});

/** What screens may change. A secret that is left out stays as it is. */
function settingsUpdateSchema() {
  // Shared by `email` and by each entry of `emailProviders`, which adds its own fields, so a
  // change here alters both. Ports 1 to 65535 pass; 0 and 65536 are refused.
  const mailAccount = z.object({
    host: z.string(),
    port: z.int().min(1).max(65_535),
    username: z.string(),
    secure: z.boolean(),
    from: z.string(),
    password: z.string().optional(),
  });
  // Unknown keys are dropped silently here, except inside `accessibility`, where the strict object
  // refuses them. Null is a value of its own, accepted just where a field is nullable, and differs
  // from leaving the field out.
  const all = z.object({
    theme: z.string(),
    themeMode: z.string(),
    font: z.string(),
    fontSize: z.string(),
    accessibility: z.strictObject({
      motion: z.enum(['system', 'reduce']),
      contrast: z.enum(['standard', 'high']),
      enhancedFocus: z.boolean(),
      largeTargets: z.boolean(),
      routeAnnouncements: z.boolean(),
    }),
    workspaceRoot: z.string().min(1),
    maxContextTokens: z.number(),
    maxRepairAttempts: z.number(),
    selfHealingEnabled: z.boolean(),
    telemetryEnabled: z.boolean(),
    confirmBeforeQuit: z.boolean(),
    maskContactDetailsForModel: z.boolean(),
    logRetentionDays: z.number().min(0),
    workspaceRetentionDays: z.number().min(0),
    backupRetentionDays: z.number().min(0),
    email: mailAccount.nullable(),
    slack: z
      .object({
        enabled: z.boolean(),
        defaultChannel: z.string(),
        webhookUrl: z.string().optional(),
        botToken: z.string().optional(),
      })
      .nullable(),
    emailProviders: z.array(
      mailAccount.extend({
        id: z.string().min(1),
        name: z.string(),
        enabled: z.boolean(),
        to: z.string(),
      }),
    ),
    webhookProviders: z.array(
      z.object({
        id: z.string().min(1),
        name: z.string(),
        type: z.enum(['slack', 'teams', 'webhook']),
        enabled: z.boolean(),
        defaultChannel: z.string().optional(),
        url: z.string().optional(),
      }),
    ),
    git: z
      .object({ authorName: z.string(), authorEmail: z.string(), defaultBranch: z.string() })
      .nullable(),
    toolchainNodePath: z.string().nullable(),
    toolchainPythonPath: z.string().nullable(),
    toolchainJavaPath: z.string().nullable(),
    toolchainAutoProvision: z.enum(['ask', 'always', 'never']),
    embeddingModel: z.string().nullable(),
    buildSandboxMode: z.string(),
    buildSandboxEngine: z.string(),
    buildSandboxImage: z.string().nullable(),
    buildSandboxMemory: z.string().nullable(),
    buildSandboxCpus: z.string().nullable(),
    agenticPolicy: agenticPolicySchema().nullable(),
    governancePolicy: governancePolicySchema().nullable(),
  });
  // Makes the top-level fields optional, but not those nested in them. `{ theme: 'x' }` passes
  // alone, whereas `{ git: { authorName: 'A' } }` fails, because `authorEmail` and `defaultBranch`
  // are still required.
  return all.partial();
}

export const contracts = () => ({
  get: answers<AppSettings>(),
  update: takes(settingsUpdateSchema).answers<AppSettings>(),
  /** Lets the user choose; `error` tells why the chosen folder cannot be used. */
  pickWorkspaceRoot: answers<{
    readonly path: string | null;
    readonly error: string | null;
  }>(),
  workspaceRootInfo: answers<{
    /**
     * The folder of the managed workspaces, and the one that they have unless the user moves it.
     */
    readonly current: string;
    readonly default: string;
    readonly isDefault: boolean;
    readonly platform: string;
  }>(),
  /** Null goes back to the default folder. */
  setWorkspaceRoot: takes(() => z.object({ path: z.string().max(4096).nullable() })).answers<{
    /**
     * Never null, even when null was sent to go back to the default.
     */
    readonly path: string;
    readonly restartRequired: true;
  }>(),
  restartApp: answers<{ readonly restarting: true }>(),
});
