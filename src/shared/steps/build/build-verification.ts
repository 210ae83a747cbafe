/*
 * Describes the step that builds and tests a project and may have an agent repair what fails. The
 * exported object ties together the contract, the environment check, a correction for inputs
 * written by models, and the repair form that the bug fixing step uses too. An agent is optional
 * here, since with no repairs allowed the step only reports.
 */
import { repairFields } from '#shared/steps/build/repair-fields';
import { and, byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import type { WorkflowStep } from '#shared/workflow/definition';
import { executionEnvironmentIssues } from '#shared/workflow/step-inputs';

/**
 * buildOk has three states: true, false, and null when there was nothing to check, so a reader
 * must not take null for a failure. resultKeys also names the sandbox mode and image, which the
 * contract does not list. correctInputs turns the number 0 into the string '0', the form in which
 * the other values are written; a string '0' or any other number is left as it is.
 */
export const facts: StepFacts = {
  contract: {
    type: 'BUILD_VERIFICATION',
    title: 'Build Verification',
    category: 'ai',
    description: 'Builds, lints, and tests code in the sandbox with auto-repair.',
    inputs: {
      // Without commands the project is installed, checked, built and tested as its kind needs it.
      buildCommand: '',
      testCommand: '',
      maxRepairAttempts: '5',
      sandboxMode: 'auto',
      sandboxEngine: 'auto',
    },
    requiredInputs: [],
    outputs: [
      {
        key: 'buildOk',
        type: 'boolean',
        description: 'True if compilation and tests succeeded, null if there was nothing to check',
      },
      { key: 'buildEnvironmental', type: 'boolean', description: 'Environment setup status flag' },
    ],
  },
  destructive: false,
  agent: 'optional',
  taskStatus: 'VERIFYING',
  capability: 'run build and test commands',
  draftName: 'Verify Build',
  spellings: ['BUILD', 'VERIFYBUILD', 'BUILDVERIFICATION'],
  namesItsResult: true,
  resultKeys: and(
    byResultKey('buildOk'),
    'buildEnvironmental',
    'buildSandboxMode',
    'buildSandboxImage',
  ),
  // Uses the same check and flag as the bug fixing step, with its own label for the messages.
  validate: (step: WorkflowStep) => executionEnvironmentIssues(step, 'Build verification', true),
  minimumSeconds: 600,
  defaultInputs: { sandboxMode: 'auto', sandboxEngine: 'auto', maxRepairAttempts: '5', env: '' },
  // Models mean it when they write 0: these steps only test.
  correctInputs: ({ maxRepairAttempts }) =>
    maxRepairAttempts === 0 ? { maxRepairAttempts: '0' } : {},
  forModels: {
    does: 'install, lint, test and build in the Orvane Sandbox with automatic repair',
    inputs: {
      buildCommand: '',
      testCommand: '',
      sandboxMode: 'auto|container|native',
      sandboxEngine: 'auto|docker|podman',
      sandboxImage: '',
      sandboxMemory: '',
      sandboxCpus: '',
      env: '',
    },
    briefInputs: {},
  },
  editor: {
    group: 'code-quality',
    description: 'Builds and tests the project, and repairs what fails.',
    icon: 'check-circle',
    alsoFoundAs: 'test, compile, check',
    inputs: repairFields('How often an agent may try to repair the project. 0 only reports.'),
  },
};
