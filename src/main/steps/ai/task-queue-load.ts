/*
 * Puts the ids of the generated tasks into the results for later steps; it runs none of them, and
 * takes a bag without tasks as an empty list.
 */
import { stepResultKey } from '../../step-kit/result-keys';
import type { StepHandler } from '../../step-kit/step-handler';
import { readGeneratedTasks } from './generated-tasks';

export const handler: StepHandler = {
  type: 'TASK_QUEUE_LOAD',
  async execute(step, { bag, log }) {
    const ids = readGeneratedTasks(bag.generatedTasks ?? []).map(({ id }) => id);
    bag.results[stepResultKey(step, 'queuedTasks')] = ids;
    log.info(`Prepared ${ids.length} task ID(s) for downstream queue steps.`);
  },
  summary: () => 'Loads AI-generated tasks into the execution queue.',
};
