/*
 * Asks the step's AI for implementation tasks and leaves them in the bag, where the task execution
 * and queue steps read them.
 */
import { stepResultKey } from '../../step-kit/result-keys';
import { stepGateway } from '../../step-kit/step-gateway';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { contextString } from './ai-context';
import { readGeneratedTasks } from './generated-tasks';

export const handler: StepHandler = {
  type: 'TASK_GENERATION',
  async execute(step, context) {
    const { bag, log } = context;
    const gateway = stepGateway(new StepInputs(step.inputs, context), context);
    log.info('Generating implementation tasks…');
    const answer = await gateway.generateTasks(await contextString(context));
    // The later steps read the bag through the same function, so what is stored and counted here
    // is what it returned, not the raw answer.
    const tasks = readGeneratedTasks(answer.tasks);
    bag.generatedTasks = tasks;
    bag.results[stepResultKey(step, 'generatedTaskCount')] = tasks.length;
    log.info(`Generated ${tasks.length} task(s).`);
  },
  summary: (settings) => ({
    model: settings.model,
    outputKey: settings.outputKey('generatedTaskCount'),
  }),
};
