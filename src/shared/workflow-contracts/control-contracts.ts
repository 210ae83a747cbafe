/*
 * Declares the steps that steer a workflow: routing, branching, loops, approval, nested workflows,
 * error handling and merging. It is data without behaviour, and its imports vanish when the code
 * is compiled. Where a step has an outputKey input, the declared outputs start from the same word,
 * as 'swarm' gives swarm and swarmSummary; ERROR_HANDLER does the same through errorKey. These
 * pairs are separate literals, so a change to one side must be repeated on the other, or the
 * contract announces a result under a name that its own sample inputs do not use.
 */
import type { StepType } from '#shared/step-types';
import type { StepContract } from '#shared/workflow-contracts/step-contract';

/**
 * Membership in this object does not set the category: SWARM_ORCHESTRATION stands here but is
 * filed under 'ai'. CONDITION and SWITCH declare neither inputs nor outputs, so their contracts
 * offer no result key for a later step to refer to. Lists are packed into strings in different
 * ways: routes has one "name: text" pair per line, while sources separates its paths with commas.
 * The loops take source as a bare path, 'results.items', but AGENT_ROUTER takes a template in
 * braces, so do not copy one form into the other unthinkingly. A timeoutMinutes of '1440' is 1440
 * / 60 = 24 hours.
 */
export const controlContracts = {
  AGENT_ROUTER: {
    type: 'AGENT_ROUTER',
    title: 'Agent Router',
    category: 'control',
    description: 'Classifies requests into named execution routes.',
    inputs: {
      routes: 'support: technical\nbilling: invoice',
      source: '{{ input.message }}',
      outputKey: 'route',
    },
    requiredInputs: ['routes'],
    outputs: [{ key: 'route', type: 'string', description: 'Selected route name' }],
  },
  SWARM_ORCHESTRATION: {
    type: 'SWARM_ORCHESTRATION',
    title: 'Swarm Orchestration',
    category: 'ai',
    description: 'Orchestrates multiple collaborative agents in parallel or sequence.',
    inputs: { outputKey: 'swarm' },
    requiredInputs: [],
    outputs: [
      { key: 'swarm', type: 'object', description: 'Swarm results' },
      { key: 'swarmSummary', type: 'string', description: 'Synthesized swarm summary' },
    ],
  },
  FOREACH: {
    type: 'FOREACH',
    title: 'For-Each Loop',
    category: 'control',
    description: 'Iterates an array result and executes templates per item.',
    inputs: {
      source: 'results.items',
      template: '{{ results.__each_item }}',
      outputKey: 'foreachResults',
    },
    requiredInputs: ['source'],
    outputs: [
      { key: 'foreachResults', type: 'array', description: 'Aggregated array of loop results' },
    ],
  },
  LOOP_STEPS: {
    type: 'LOOP_STEPS',
    title: 'Loop',
    category: 'control',
    description:
      'Runs a nested sequence of steps once per item of an array, each iteration persisted and independently resumable — a crash mid-loop resumes at the first unfinished item.',
    inputs: { source: 'results.items', outputKey: 'loopResults' },
    requiredInputs: ['source'],
    outputs: [
      {
        key: 'loopResults',
        type: 'array',
        description: "Each iteration's declared step outputs, in order",
      },
    ],
  },
  HUMAN_APPROVAL: {
    type: 'HUMAN_APPROVAL',
    title: 'Human Approval',
    category: 'control',
    description: 'Pauses workflow and prompts user for manual approval.',
    inputs: { message: 'Approve this action?', timeoutMinutes: '1440', onReject: 'fail' },
    requiredInputs: ['message'],
    outputs: [
      { key: 'approved', type: 'boolean', description: 'True if approved by user' },
      { key: 'approvedReason', type: 'string', description: 'User note or reject reason' },
    ],
  },
  SUB_WORKFLOW: {
    type: 'SUB_WORKFLOW',
    title: 'Sub-Workflow',
    category: 'control',
    description: 'Executes another workflow by ID and receives its outputs.',
    inputs: { workflowId: '', workflowVersion: '1.0.0', outputKey: 'subWorkflow' },
    requiredInputs: ['workflowId', 'workflowVersion'],
    outputs: [{ key: 'subWorkflow', type: 'object', description: 'Sub-workflow output bag' }],
  },
  CONDITION: {
    type: 'CONDITION',
    title: 'Condition (If/Else)',
    category: 'control',
    description: 'Conditional branching based on variable rules.',
    inputs: {},
    requiredInputs: [],
    outputs: [],
  },
  SWITCH: {
    type: 'SWITCH',
    title: 'Switch (Multi-Case)',
    category: 'control',
    description: 'Multi-branch routing based on matched rules.',
    inputs: {},
    requiredInputs: [],
    outputs: [],
  },
  ERROR_HANDLER: {
    type: 'ERROR_HANDLER',
    title: 'Try / Catch Error Handler',
    category: 'control',
    description: 'Runs try steps and catches errors in the on-error lane.',
    inputs: { errorKey: 'workflowError' },
    requiredInputs: [],
    outputs: [
      { key: 'workflowError', type: 'object', description: 'Caught error message and code' },
    ],
  },
  MERGE: {
    type: 'MERGE',
    title: 'Merge Branches',
    category: 'control',
    description: 'Combines outputs from multiple predecessor branches.',
    inputs: {
      sources: 'results.branchA, results.branchB',
      strategy: 'object',
      outputKey: 'merged',
    },
    requiredInputs: ['sources'],
    outputs: [{ key: 'merged', type: 'object', description: 'Merged results object or array' }],
  },
} satisfies Partial<Record<StepType, StepContract>>;
