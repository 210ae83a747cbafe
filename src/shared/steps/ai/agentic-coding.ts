import { number, rules, whole } from '#shared/steps/input-rules';
import { and, byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import { executionEnvironmentIssues } from '#shared/workflow/step-inputs';

export const agenticCodingStep: StepFacts = {
  contract: {
    type: 'AGENTIC_CODING',
    title: 'Agentic Coding',
    category: 'ai',
    description: 'Autonomous coding agent executing tasks and writing code.',
    inputs: {
      goal: '{{ input.message }}',
      maxIterations: '20',
      maxContextTokens: '100000',
      sandboxMode: 'auto',
      sandboxEngine: 'auto',
    },
    requiredInputs: ['goal'],
    outputs: [
      {
        key: 'agenticSummary',
        type: 'string',
        description: 'Summary of code changes and actions taken',
      },
      { key: 'totalEdits', type: 'number', description: 'Count of files modified' },
    ],
  },
  destructive: true,
  taskStatus: 'EXECUTING',
  draftName: 'Agentic Coding',
  spellings: ['AGENTICCODE', 'AGENTICCODING', 'CODEAGENT'],
  namesItsResult: true,
  resultKeys: and(byResultKey('agenticSummary'), 'totalEdits'),
  validate: rules(
    'Agentic coding',
    executionEnvironmentIssues,
    whole('maxContextTokens', 1000, 2_000_000),
    number('maxIterations', 1, 60),
  ),
  minimumSeconds: 1800,
  agent: 'required',
  defaultInputs: {
    goal: '{{ input.message }}',
    maxIterations: '20',
    approvalMode: 'auto',
    allowedTools: 'all',
    commandPolicy: 'safe',
    protectedPaths: '.env, .env.*, *.pem, *.key, secrets/**, .git/**',
    maxContextTokens: '100000',
    sandboxMode: 'auto',
    sandboxEngine: 'auto',
  },
  forModels: {
    does: 'single autonomous coding agent',
    inputs: {
      goal: '{{ input.message }}',
      maxIterations: '20',
      approvalMode: 'auto',
      allowedTools: 'all',
      commandPolicy: 'safe',
      protectedPaths: '.env, .env.*, *.pem, *.key, secrets/**, .git/**',
    },
  },
};
