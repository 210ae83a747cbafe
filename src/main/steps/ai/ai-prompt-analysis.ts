/*
 * Sends the task prompt, the planning context and the images among the attachments to a model, and
 * publishes the analysis under the step's result key. The planning context is awaited before the
 * request goes out.
 */
import { stepResultKey } from '../../step-kit/result-keys';
import { modelImages, stepGateway } from '../../step-kit/step-gateway';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { planningContext, promptOf } from './ai-context';

export const handler: StepHandler = {
  type: 'AI_PROMPT_ANALYSIS',
  async execute(step, context) {
    const { bag, log } = context;
    const gateway = stepGateway(new StepInputs(step.inputs, context), context);
    log.info('Analysing requirement prompt…');
    const { analysis } = await gateway.analyzePrompt(
      promptOf(context),
      await planningContext(context),
      modelImages(bag.attachments),
    );
    // Whitespace alone counts as no answer. Throwing here leaves the results untouched, so later
    // steps cannot read a blank analysis.
    if (!analysis.trim()) {
      throw new Error('Requirement analysis failed: the provider returned an empty response.');
    }
    bag.results[stepResultKey(step, 'analysis')] = analysis;
    log.info('Prompt analysis complete.');
  },
  summary: (settings) => ({
    model: settings.model,
    source: 'task prompt + attachments',
    outputKey: settings.outputKey('analysis'),
  }),
};
