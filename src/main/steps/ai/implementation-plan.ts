/*
 * Asks a model for an implementation plan from the planning context alone, and publishes it once
 * it proves to hold more than whitespace. A blank plan fails the step with nothing stored.
 */
import { stepResultKey } from '../../step-kit/result-keys';
import { stepGateway } from '../../step-kit/step-gateway';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { planningContext } from './ai-context';

export const handler: StepHandler = {
  type: 'IMPLEMENTATION_PLAN',
  async execute(step, context) {
    const { bag, log } = context;
    const gateway = stepGateway(new StepInputs(step.inputs, context), context);
    log.info('Generating implementation plan…');
    const { plan } = await gateway.generateImplementationPlan(await planningContext(context));
    if (!plan.trim()) {
      throw new Error('Planning failed: the provider returned an empty response.');
    }
    // The plan goes to two places: a fixed field of the bag, and the results under a key that
    // depends on the step.
    bag.implementationPlan = plan;
    bag.results[stepResultKey(step, 'implementationPlan')] = plan;
    log.info('Implementation plan generated.');
  },
  summary: (settings) => ({
    model: settings.model,
    outputKey: settings.outputKey('implementationPlan'),
  }),
};
