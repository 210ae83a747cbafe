/*
 * Builds the editor fields that several steps share, so that their keys, labels and hints stay the
 * same everywhere they are used. The single-field builders return one descriptor; the group
 * builders return a list that a step spreads into its own inputs. Each group goes through
 * `inSection`, which puts its fields under one heading that the caller may replace.
 */
import type { StepFieldDescriptor } from '#shared/steps/step-editor';

/** Fields that several types of step have in common. */

export const resultKeyField = (placeholder: string): StepFieldDescriptor => ({
  key: 'outputKey',
  label: 'Result key',
  kind: 'identifier',
  placeholder,
});

/** A choice between yes and no. The first answer is what counts when nobody has chosen. */
export const yesNoField = (
  key: string,
  label: string,
  answers: readonly [first: 'true' | 'false', yes: string, no: string],
): StepFieldDescriptor => {
  // The labels are always given as yes, then no, whatever the first answer is; just the order of
  // the options changes.
  const [first, yes, no] = answers;
  // Values and labels have to be swapped together because they pair by position. With ['false',
  // 'Yes', 'No'] the options are 'false', 'true' and the labels 'No', 'Yes'.
  return first === 'true'
    ? { key, label, kind: 'select', options: ['true', 'false'], optionLabels: [yes, no] }
    : { key, label, kind: 'select', options: ['false', 'true'], optionLabels: [no, yes] };
};

/**
 * Copies each field and adds the section, leaving the given objects as they are. The type keeps
 * callers from setting a section on a field, which would be overwritten here.
 */
const inSection = (
  section: string,
  fields: readonly Omit<StepFieldDescriptor, 'section'>[],
): readonly StepFieldDescriptor[] => fields.map((field) => ({ ...field, section }));

export const commitIdentityFields = (section = 'Commit identity') =>
  inSection(section, [
    { key: 'authorName', label: 'Commit author name', kind: 'text', placeholder: 'Orvane Agent' },
    {
      key: 'authorEmail',
      label: 'Commit author email',
      kind: 'text',
      placeholder: 'agent@example.com',
    },
  ]);

/**
 * The token's placeholder shows a reference to a secret, not a token, to lead users away from
 * typing the real value into the workflow.
 */
export const gitAuthFields = (section = 'Authentication') =>
  inSection(section, [
    {
      key: 'username',
      label: 'Username (HTTPS)',
      kind: 'text',
      placeholder: 'your-username or x-access-token',
      help: "Only needed for a private repository over HTTPS. Leave both fields blank to use this machine's existing Git credentials instead.",
    },
    {
      key: 'token',
      label: 'Personal access token / password',
      kind: 'text',
      placeholder: '{{ secrets.GIT_TOKEN }}',
      help: 'Store the real token as a secret and reference it here — the workflow definition only ever keeps the {{ }} reference, and the resolved value is redacted from logs and step history.',
    },
  ]);

/**
 * The stored values are the short words in `options`; the long labels are for display and pair
 * with them by position.
 */
export const sandboxFields = (section = 'Advanced execution') =>
  inSection(section, [
    {
      key: 'sandboxMode',
      label: 'Command execution',
      kind: 'select',
      options: ['auto', 'container', 'native'],
      optionLabels: [
        'Auto sandbox with native fallback',
        'Container sandbox only',
        'Native toolchains only',
      ],
    },
    {
      key: 'sandboxEngine',
      label: 'Container engine',
      kind: 'select',
      options: ['auto', 'docker', 'podman'],
      optionLabels: ['Auto detect Docker or Podman', 'Docker', 'Podman'],
    },
    {
      key: 'sandboxImage',
      label: 'Container image (optional)',
      kind: 'text',
      placeholder: 'node:22-bookworm',
    },
    { key: 'sandboxMemory', label: 'Container memory limit', kind: 'text', placeholder: '4g' },
    { key: 'sandboxCpus', label: 'Container CPU limit', kind: 'text', placeholder: '2' },
  ]);

/**
 * `String.raw` keeps the backslashes of the Windows paths. In an ordinary string the `\n` of
 * `\nodejs` would become a line break and the `\b` of `\bin` a backspace.
 */
export const toolchainFields = (section = 'Native toolchains') =>
  inSection(section, [
    {
      key: 'nodePath',
      label: 'Node.js binary folder (optional)',
      kind: 'text',
      placeholder: String.raw`C:\Program Files\nodejs or /usr/local/bin`,
    },
    {
      key: 'pythonPath',
      label: 'Python binary folder (optional)',
      kind: 'text',
      placeholder: String.raw`C:\Python312 or /usr/bin`,
    },
    {
      key: 'javaPath',
      label: 'Java binary folder (optional)',
      kind: 'text',
      placeholder: String.raw`C:\Program Files\Eclipse Temurin\bin or /usr/lib/jvm/bin`,
    },
  ]);
