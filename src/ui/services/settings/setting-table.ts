/*
 * Holds the settings as data: an entry names the place where a setting is, the words it is shown
 * and found by and, where there is a control, how its value is read and written. A control's read
 * takes the value out of the settings it is handed. Its write only returns a change, made of whole
 * top-level fields, and leaves the storing to its caller. Entries for a part of accessibility or
 * git therefore need the current settings too, because write copies the other parts from them. The
 * names and the lookup at the end are derived from the table's keys, so a new entry appears there
 * without a second list.
 */
import type { FieldName } from '#shared/settings/app-settings';
import { normaliseSandboxEngine, normaliseSandboxMode } from '#shared/toolchains/sandbox';

import type { SettingEntry } from './setting-entry';

/**
 * Every setting, in the order in which people meet them. An entry has the name of its stored field,
 * or of a part of it: "git.authorName". The rows of the settings page are drawn from it, and the
 * command center finds settings by it.
 */
export const SETTINGS = {
  theme: {
    at: 'general',
    label: 'Theme Color',
    words: 'colour accent appearance look skin',
  },
  themeMode: {
    at: 'general',
    label: 'Appearance Mode',
    words: 'dark light night theme',
  },
  font: { at: 'general', label: 'Font Family', words: 'typeface text appearance' },
  fontSize: { at: 'general', label: 'Font Size', words: 'text bigger smaller zoom scale' },
  logRetentionDays: {
    at: 'general',
    label: 'Log Retention (days)',
    help: 'Metrics and audit records older than this are removed every day. 0 stands for 90.',
    words: 'clean up delete history audit',
    control: {
      kind: 'number',
      from: 0,
      // With from at 0 and no upper end, settingProblem accepts 0, 90 or 100000. For -1 it answers
      // "Enter a number of 0 or more.", and so it does for NaN from an empty field, since every
      // comparison with NaN is false.
      read: ({ logRetentionDays }) => logRetentionDays,
      // The field stands by itself at the top level, so the change names it alone and write has no
      // need of the current settings.
      write: (logRetentionDays) => ({ logRetentionDays }),
    },
  },
  workspaceRetentionDays: {
    at: 'general',
    label: 'Workspace retention (days)',
    help: 'Folders that Orvane made for tasks are removed this long after their last change. Your own folders are never touched. 0 stands for 30.',
    words: 'clean up delete tasks disk space',
    control: {
      kind: 'number',
      from: 0,
      // A stored 0 is shown as 0. The 30 that the help names is not put in here, so whoever uses
      // the value has to know that rule.
      read: ({ workspaceRetentionDays }) => workspaceRetentionDays,
      // Passes the number on unchecked: the range is tested by settingProblem, which reads it back
      // from settings, not by write.
      write: (workspaceRetentionDays) => ({ workspaceRetentionDays }),
    },
  },
  backupRetentionDays: {
    at: 'general',
    label: 'Backup retention (days)',
    help: 'Older restore points are removed. The newest always stays, and 0 stands for 1.',
    words: 'clean up delete restore points disk space',
    control: {
      kind: 'number',
      from: 0,
      // The lower end is 0 and not 1, although 0 stands for 1, so that a stored 0 is not reported
      // as a problem.
      read: ({ backupRetentionDays }) => backupRetentionDays,
      write: (backupRetentionDays) => ({ backupRetentionDays }),
    },
  },
  telemetryEnabled: {
    at: 'general',
    label: 'Anonymous Product Telemetry',
    help: 'Help us understand feature adoption and improve stability by sending anonymous usage events and performance metrics. Prompts, model completions, local file contents, and secrets are strictly excluded and never leave your device.',
    words: 'privacy analytics usage tracking statistics',
    control: {
      kind: 'check',
      read: ({ telemetryEnabled }) => telemetryEnabled,
      // A check has no wrong values: settingProblem returns an empty text for every kind of
      // control but numbers.
      write: (telemetryEnabled) => ({ telemetryEnabled }),
    },
  },
  confirmBeforeQuit: {
    at: 'general',
    label: 'Ask before quitting',
    help: 'Confirm before closing the main window or quitting Orvane, and list any agent runs, builds, previews or terminals that would be stopped.',
    words: 'exit close confirm warn',
    control: {
      kind: 'check',
      read: ({ confirmBeforeQuit }) => confirmBeforeQuit,
      write: (confirmBeforeQuit) => ({ confirmBeforeQuit }),
    },
  },

  'accessibility.motion': {
    at: 'accessibility',
    label: 'Reduce motion',
    help: 'Stops non-essential animation and smooth scrolling throughout the application.',
    words: 'animations',
    control: {
      kind: 'check',
      // The stored value is a word, not a boolean. Only 'reduce' shows as checked; 'system' shows
      // as unchecked.
      read: ({ accessibility }) => accessibility.motion === 'reduce',
      // A change replaces the whole accessibility object, so the other parts are copied first and
      // motion is set after them. With { motion: 'system', contrast: 'high' }, checking the box
      // gives { motion: 'reduce', contrast: 'high' }. With the spread last, the old motion would
      // win and the box would do nothing.
      write: (reduce, { accessibility }) => ({
        accessibility: { ...accessibility, motion: reduce ? 'reduce' : 'system' },
      }),
    },
  },
  'accessibility.contrast': {
    at: 'accessibility',
    label: 'High contrast',
    help: 'Strengthens text, borders, surfaces, and interactive-state separation.',
    words: 'readable vision',
    control: {
      kind: 'check',
      // Compares with the word that write stores for a checked box. The two have to change
      // together, or the box would no longer show what was saved.
      read: ({ accessibility }) => accessibility.contrast === 'high',
      // Unchecking stores 'standard' and does not remove the part, so the accessibility object
      // stays complete.
      write: (high, { accessibility }) => ({
        accessibility: { ...accessibility, contrast: high ? 'high' : 'standard' },
      }),
    },
  },
  'accessibility.enhancedFocus': {
    at: 'accessibility',
    label: 'Enhanced keyboard focus',
    help: 'Uses a thicker, high-visibility focus indicator on interactive controls.',
    words: 'ring outline tab',
    control: {
      kind: 'check',
      read: ({ accessibility }) => accessibility.enhancedFocus,
      // This part is a boolean already, so it goes in without translation, again after the copied
      // parts.
      write: (enhancedFocus, { accessibility }) => ({
        accessibility: { ...accessibility, enhancedFocus },
      }),
    },
  },
  'accessibility.largeTargets': {
    at: 'accessibility',
    label: 'Larger interaction targets',
    help: 'Raises common buttons and form controls toward a 44-pixel minimum target size.',
    words: 'big buttons touch',
    control: {
      kind: 'check',
      read: ({ accessibility }) => accessibility.largeTargets,
      // The settings passed in have to be the latest. If largeTargets is switched on with a copy
      // from before enhancedFocus was, the change carries the old enhancedFocus and undoes it.
      write: (largeTargets, { accessibility }) => ({
        accessibility: { ...accessibility, largeTargets },
      }),
    },
  },
  'accessibility.routeAnnouncements': {
    at: 'accessibility',
    label: 'Announce page changes',
    help: 'Moves focus to the page content and announces the new page after navigation.',
    words: 'screen reader voice',
    control: {
      kind: 'check',
      read: ({ accessibility }) => accessibility.routeAnnouncements,
      // Returns a new object and leaves the given one alone, so whoever still holds the earlier
      // settings sees no change in them.
      write: (routeAnnouncements, { accessibility }) => ({
        accessibility: { ...accessibility, routeAnnouncements },
      }),
    },
  },

  workspaceRoot: {
    at: 'security',
    label: 'Workspace root',
    help: 'Where Orvane creates new workspaces. The agent reads and writes files here, so keep it in your own documents rather than a system folder. Existing projects keep their current location.',
    words: 'folder location disk move path',
  },
  maskContactDetailsForModel: {
    at: 'security',
    label: 'Hide contact details from models',
    help: 'When the assistant uses a connector, the model does not see the e-mail addresses and phone numbers in its results. Passwords, keys and card numbers are always hidden.',
    words: 'privacy mask redact email phone personal data gdpr',
    control: {
      kind: 'check',
      read: ({ maskContactDetailsForModel }) => maskContactDetailsForModel,
      write: (maskContactDetailsForModel) => ({ maskContactDetailsForModel }),
    },
  },
  'governancePolicy.mode': {
    at: 'security',
    label: 'Operating mode',
    help: 'Whether the governance policy is off, only records what breaks its rules, or blocks it.',
    words: 'governance policy enforce audit',
  },
  'governancePolicy.allowedProviderIds': {
    at: 'security',
    label: 'Allowed provider IDs or names',
    help: 'One value per line. Empty allows every provider. * wildcards are supported.',
    words: 'governance policy agents restrict',
  },
  'governancePolicy.allowedModels': {
    at: 'security',
    label: 'Allowed models',
    help: 'Matched case-insensitively against the selected model.',
    words: 'governance policy restrict',
  },
  'governancePolicy.allowedOutboundHosts': {
    at: 'security',
    label: 'Allowed outbound hosts',
    help: 'Hostnames only. *.example.com allows subdomains but not the root domain.',
    words: 'governance policy network internet domains firewall',
  },
  'governancePolicy.destructiveActions': {
    at: 'security',
    label: 'Destructive workflow steps',
    words: 'governance policy delete',
  },
  'governancePolicy.productionPromotion': {
    at: 'security',
    label: 'Production promotion',
    words: 'governance policy release approval',
  },
  'governancePolicy.maxEstimatedCostUsd': {
    at: 'security',
    label: 'Maximum estimated run cost (USD)',
    help: 'Leave empty for no ceiling. Runs without a verifiable estimate fail policy when a ceiling is set.',
    words: 'governance policy budget money ceiling',
  },

  'git.authorName': {
    at: 'gitSteps',
    label: 'Author name',
    help: 'Who the commits of workflows are from.',
    words: 'git commit user',
    control: {
      kind: 'text',
      read: ({ git }) => git.authorName,
      // Copies the e-mail address and the branch along, since git is saved as one field. The name
      // goes in as typed: blanks at its ends stay, unlike in the folder fields further down.
      write: (authorName, { git }) => ({ git: { ...git, authorName } }),
    },
  },
  'git.authorEmail': {
    at: 'gitSteps',
    label: 'Author email',
    words: 'git commit user mail',
    control: {
      kind: 'text',
      read: ({ git }) => git.authorEmail,
      // The form of the address is not checked here, nor by settingProblem, which looks at numbers
      // only.
      write: (authorEmail, { git }) => ({ git: { ...git, authorEmail } }),
    },
  },
  'git.defaultBranch': {
    at: 'gitSteps',
    label: 'Default branch',
    help: 'The first branch of new repositories.',
    words: 'git main master',
    control: {
      kind: 'text',
      mono: true,
      read: ({ git }) => git.defaultBranch,
      // An emptied field is stored as an empty text and not as null, so readers of
      // git.defaultBranch have to expect one.
      write: (defaultBranch, { git }) => ({ git: { ...git, defaultBranch } }),
    },
  },

  maxContextTokens: {
    at: 'agenticCoding',
    label: 'Context limit (tokens)',
    help: 'How much of the files and of the conversation a model gets at once, at most.',
    words: 'tokens window size ai',
    control: {
      kind: 'number',
      from: 1000,
      to: 2_000_000,
      // Both ends count as valid: 1000 and 2000000 pass, while 999 gives "Enter a number from
      // 1,000 to 2,000,000."
      read: ({ maxContextTokens }) => maxContextTokens,
      write: (maxContextTokens) => ({ maxContextTokens }),
    },
  },
  maxRepairAttempts: {
    at: 'agenticCoding',
    label: 'Most repairs',
    help: 'How often an agent tries to mend a build or a check that fails.',
    words: 'attempts retries fix',
    control: {
      kind: 'number',
      from: 0,
      to: 20,
      // 0 is a valid choice here and has no second meaning in the help, unlike in the retention
      // fields. 21 is over the upper end and is reported.
      read: ({ maxRepairAttempts }) => maxRepairAttempts,
      write: (maxRepairAttempts) => ({ maxRepairAttempts }),
    },
  },
  toolchainAutoProvision: {
    at: 'agenticCoding',
    label: 'Missing tools',
    help: 'What happens when a project needs a tool that this computer lacks.',
    words: 'always install toolchains node python java download',
    control: {
      kind: 'choice',
      options: [
        { value: 'ask', label: 'Ask before installing' },
        { value: 'always', label: 'Always install' },
        { value: 'never', label: 'Never install' },
      ],
      read: ({ toolchainAutoProvision }) => toolchainAutoProvision,
      // A choice control hands over any string, but the field takes three words only. Two are let
      // through by name and everything else becomes 'ask', so an unknown word such as 'sometimes'
      // never leads to installing unasked. A new option has to be added to this test as well, or
      // it would be saved as 'ask'.
      write: (choice) => ({
        toolchainAutoProvision: choice === 'always' || choice === 'never' ? choice : 'ask',
      }),
    },
  },
  toolchainNodePath: {
    at: 'agenticCoding',
    label: 'Node.js folder',
    help: 'Empty takes the one that Orvane finds.',
    words: 'toolchain path npm javascript',
    control: {
      kind: 'text',
      mono: true,
      placeholder: 'Found by itself',
      // The field holds null when no folder is set, but a text control needs a string, so null is
      // shown as an empty field with its placeholder.
      read: ({ toolchainNodePath }) => toolchainNodePath ?? '',
      // The way back from read: an empty field or one with blanks only becomes null, and '
      // /opt/node ' becomes '/opt/node'. Without the trim, a pasted blank would end up in the
      // path.
      write: (path) => ({ toolchainNodePath: path.trim() || null }),
    },
  },
  toolchainPythonPath: {
    at: 'agenticCoding',
    label: 'Python folder',
    words: 'toolchain path pip',
    control: {
      kind: 'text',
      mono: true,
      placeholder: 'Found by itself',
      read: ({ toolchainPythonPath }) => toolchainPythonPath ?? '',
      // It has to be || and not ??, because trimming gives an empty text, never null, and ?? would
      // store that empty text as if it were a folder.
      write: (path) => ({ toolchainPythonPath: path.trim() || null }),
    },
  },
  toolchainJavaPath: {
    at: 'agenticCoding',
    label: 'Java folder',
    words: 'toolchain path jdk maven gradle',
    control: {
      kind: 'text',
      mono: true,
      placeholder: 'Found by itself',
      read: ({ toolchainJavaPath }) => toolchainJavaPath ?? '',
      // Only the ends are trimmed, so a folder name with a blank inside it stays whole.
      write: (path) => ({ toolchainJavaPath: path.trim() || null }),
    },
  },
  buildSandboxMode: {
    at: 'agenticCoding',
    label: 'Where builds run',
    help: 'In a container, a build sees only its own workspace.',
    words: 'sandbox container docker podman isolation',
    control: {
      kind: 'choice',
      options: [
        { value: 'auto', label: 'In a container where there is one' },
        { value: 'container', label: 'Always in a container' },
        { value: 'native', label: 'On this computer' },
      ],
      read: ({ buildSandboxMode }) => buildSandboxMode,
      // The control's value is typed as any string, so it goes through the shared function, whose
      // result has the type of the field. The options above need to be modes that this function
      // knows.
      write: (mode) => ({ buildSandboxMode: normaliseSandboxMode(mode) }),
    },
  },
  buildSandboxEngine: {
    at: 'agenticCoding',
    label: 'Container engine',
    words: 'sandbox docker podman',
    control: {
      kind: 'choice',
      options: [
        { value: 'auto', label: 'The one that is installed' },
        { value: 'docker', label: 'Docker' },
        { value: 'podman', label: 'Podman' },
      ],
      read: ({ buildSandboxEngine }) => buildSandboxEngine,
      // Narrowed in the same way as the mode. The two fields are written apart, so changing the
      // engine leaves the mode as it was.
      write: (engine) => ({ buildSandboxEngine: normaliseSandboxEngine(engine) }),
    },
  },
  buildSandboxImage: {
    at: 'agenticCoding',
    label: 'Container image',
    help: 'Empty takes one that fits the project.',
    words: 'sandbox docker',
    control: {
      kind: 'text',
      mono: true,
      placeholder: 'node:22-bookworm',
      read: ({ buildSandboxImage }) => buildSandboxImage ?? '',
      // The placeholder is an example on the screen and is never stored: leaving the field empty
      // saves null, not 'node:22-bookworm'.
      write: (image) => ({ buildSandboxImage: image.trim() || null }),
    },
  },
  buildSandboxMemory: {
    at: 'agenticCoding',
    label: 'Memory of a container',
    words: 'sandbox limit ram',
    control: {
      kind: 'text',
      mono: true,
      placeholder: '4g',
      read: ({ buildSandboxMemory }) => buildSandboxMemory ?? '',
      // Kept as text because the unit belongs to the value: ' 4g ' is stored as '4g'. Nothing here
      // checks that the unit makes sense.
      write: (memory) => ({ buildSandboxMemory: memory.trim() || null }),
    },
  },
  buildSandboxCpus: {
    at: 'agenticCoding',
    label: 'Processors of a container',
    words: 'sandbox limit cpu cores',
    control: {
      kind: 'text',
      mono: true,
      placeholder: '2',
      read: ({ buildSandboxCpus }) => buildSandboxCpus ?? '',
      // A text control as well, although it looks like a number: '2' is stored as a string, and
      // emptying the field can mean null, which a number control has no way to say.
      write: (cpus) => ({ buildSandboxCpus: cpus.trim() || null }),
    },
  },

  agenticPolicy: {
    at: 'agents',
    label: 'Default agent policy',
    help: 'What agents without a policy of their own may do unasked.',
    words: 'permissions commands approval',
  },
  autoSyncEnabled: {
    at: 'account',
    label: 'Auto Sync',
    help: 'Keeps your work the same on all your computers.',
    words: 'cloud synchronise',
  },
} as const satisfies Readonly<Partial<Record<SettingKey, SettingEntry>>>;

/** Stored, but no screen sets them: the search has nowhere to lead. */
export const UNUSED_SETTINGS: readonly FieldName[] = ['embeddingModel', 'selfHealingEnabled'];

/**
 * Lets the table's keys be a field or a field with a part. Only what stands before the dot is
 * checked against the fields; a misspelt part after it still compiles. As the record is partial, a
 * field without an entry is no error either.
 */
type SettingKey = FieldName | `${FieldName}.${string}`;
export type SettingName = keyof typeof SETTINGS;

/**
 * Object.keys is typed as plain strings, hence the cast, which holds because the table is a
 * constant with just these keys. They come in the order in which they are written above, so moving
 * an entry moves it in whatever goes through this list.
 */
export const SETTING_NAMES = Object.keys(SETTINGS) as SettingName[];

/**
 * Widens the entry to the common type. The literal types of the table lack help, words or control
 * where an entry leaves them out, so callers could not ask for these without the wider type.
 */
export const settingNamed = (name: SettingName): SettingEntry => SETTINGS[name];
