/*
 * Describes the step that searches the workspace for secrets, and lets the user decide whether a
 * finding fails the step or is only reported.
 */
import { yesNoField } from '#shared/steps/editor-fields';
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * The value 'false' for failOnFindings appears in the contract, the hints for models and the form
 * field, and should stay the same in all three: findings are then reported and the run goes on.
 * The key securityFindings is shared by the contract and resultKeys.
 */
export const facts: StepFacts = {
  contract: {
    type: 'SECURITY_SCAN',
    title: 'Security Scan',
    category: 'ai',
    description: 'Scans workspace for leaked secrets and vulnerabilities.',
    inputs: { failOnFindings: 'false' },
    requiredInputs: [],
    outputs: [
      {
        key: 'securityFindings',
        type: 'object',
        description: 'Detected security findings and secrets',
      },
    ],
  },
  destructive: false,
  taskStatus: 'ANALYZING',
  capability: 'read workspace files for security scanning',
  validate: null,
  draftName: 'Security Scan',
  namesItsResult: true,
  resultKeys: byResultKey('securityFindings'),
  minimumSeconds: 120,
  forModels: {
    does: 'scan the workspace for secrets',
    inputs: { failOnFindings: 'false' },
  },
  editor: {
    group: 'code-quality',
    description: 'Looks for passwords and keys that were left in the files.',
    icon: 'shield',
    alsoFoundAs: 'passwords, secrets, leak, vulnerability',
    inputs: [
      yesNoField('failOnFindings', 'When something is found', [
        'false',
        'Fail the step',
        'Report it and go on',
      ]),
    ],
  },
};
