/*
 * Describes, as data alone, the step that puts the generated tasks into the queue.
 */
import { byResultKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';

/**
 * Unlike task generation, this entry names no agent, capability or minimum time. It shares the
 * status GENERATING_TASKS with that step, so the status alone does not tell the two apart.
 */
export const facts: StepFacts = {
  contract: {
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
  destructive: false,
  taskStatus: 'GENERATING_TASKS',
  validate: null,
  draftName: 'Load Task Queue',
  namesItsResult: true,
  resultKeys: byResultKey('queuedTasks'),
  forModels: { does: 'load generated tasks into the queue', inputs: {} },
  editor: {
    group: 'pipeline',
    description: 'Puts the tasks in line, so that they can be worked on.',
    icon: 'layers',
  },
};
