/*
 * Describes the workflow steps of the 'ai' category as plain data: a title and description, sample
 * inputs, the names of inputs that must be given, and the results a step declares. No step runs
 * here, and both imports are types, so loading the module does no more than build one object.
 * Results are named by key, and other steps reach them by that name in templates such as {{
 * results.aiResult }}. An output key is therefore part of the interface between steps: renaming
 * one also means changing the templates and inputs that mention it.
 */
import type { StepType } from '#shared/step-types';
import type { StepContract } from '#shared/workflow-contracts/step-contract';

/**
 * The satisfies check ties keys to StepType and values to StepContract, yet keeps the exact keys,
 * so aiContracts.AI_TRANSFORM is known to exist. Partial allows a subset of step types, so a
 * forgotten one raises no error here. The compiler does not compare a key with the type field
 * inside it; keep them equal by hand. Numbers and flags are strings: subTaskTimeoutMs '300000' is
 * 300,000 / 1,000 / 60 = 5 minutes. Two steps declare totalEdits, one for edits across tasks and
 * one for modified files, so the name alone does not tell its source.
 */
export const aiContracts = {
  AI_PROMPT_ANALYSIS: {
    type: 'AI_PROMPT_ANALYSIS',
    title: 'AI Prompt Analysis',
    category: 'ai',
    description:
      'Analyzes user input/intent and generates structured project or execution requirements.',
    inputs: {},
    requiredInputs: [],
    outputs: [
      {
        key: 'analysis',
        type: 'string',
        description: 'Structured analysis and clarification of requirements',
      },
    ],
  },
  AI_TRANSFORM: {
    type: 'AI_TRANSFORM',
    title: 'AI Transform',
    category: 'ai',
    description: 'Custom AI transformation or analysis using configured prompts and context.',
    inputs: { prompt: 'Summarize: {{ input.message }}', outputKey: 'aiResult' },
    requiredInputs: ['prompt'],
    outputs: [
      {
        key: 'aiResult',
        type: 'string',
        description: 'Text or structured response produced by the AI model',
      },
    ],
  },
  IMPLEMENTATION_PLAN: {
    type: 'IMPLEMENTATION_PLAN',
    title: 'Implementation Plan',
    category: 'ai',
    description: 'Generates a phased engineering implementation plan.',
    inputs: {},
    requiredInputs: [],
    outputs: [
      {
        key: 'implementationPlan',
        type: 'string',
        description: 'Markdown implementation plan document',
      },
    ],
  },
  TASK_GENERATION: {
    type: 'TASK_GENERATION',
    title: 'Task Generation',
    category: 'ai',
    description: 'Breaks down an implementation plan into executable tasks.',
    inputs: {},
    requiredInputs: [],
    outputs: [
      { key: 'generatedTaskCount', type: 'number', description: 'Count of tasks generated' },
    ],
  },
  TASK_QUEUE_LOAD: {
    type: 'TASK_QUEUE_LOAD',
    title: 'Task Queue Load',
    category: 'ai',
    description: 'Loads generated tasks into the execution queue.',
    inputs: {},
    requiredInputs: [],
    outputs: [
      { key: 'queuedTasks', type: 'number', description: 'Count of tasks successfully queued' },
    ],
  },
  TASK_EXECUTION: {
    type: 'TASK_EXECUTION',
    title: 'Task Execution',
    category: 'ai',
    description: 'Executes implementation tasks in the workspace.',
    inputs: { subTaskTimeoutMs: '300000' },
    requiredInputs: [],
    outputs: [
      { key: 'totalEdits', type: 'number', description: 'Total file edits performed across tasks' },
    ],
  },
  AGENTIC_CODING: {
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
  BUILD_VERIFICATION: {
    type: 'BUILD_VERIFICATION',
    title: 'Build Verification',
    category: 'ai',
    description: 'Builds, lints, and tests code in the sandbox with auto-repair.',
    inputs: {
      buildCommand: 'npm run build',
      testCommand: 'npm test',
      maxRepairAttempts: '5',
      sandboxMode: 'auto',
      sandboxEngine: 'auto',
    },
    requiredInputs: [],
    outputs: [
      { key: 'buildOk', type: 'boolean', description: 'True if compilation and tests succeeded' },
      { key: 'buildEnvironmental', type: 'boolean', description: 'Environment setup status flag' },
    ],
  },
  BUG_FIXING: {
    type: 'BUG_FIXING',
    title: 'Bug Fixing Loop',
    category: 'ai',
    description: 'Autonomous AI bug diagnosis and patch repair loop.',
    inputs: { maxRepairAttempts: '5', sandboxMode: 'auto', sandboxEngine: 'auto' },
    requiredInputs: [],
    outputs: [],
  },
  SECURITY_SCAN: {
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
} satisfies Partial<Record<StepType, StepContract>>;
