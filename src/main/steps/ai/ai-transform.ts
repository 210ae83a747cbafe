/*
 * Builds one user message from the step's prompt, optionally with the run's context in front and
 * images attached, and sends it through the gateway. The reply is checked, stripped of code fences
 * if asked, and put into the results. Only then is it written to a file, if a path is given, so a
 * failed write does not cost the answer.
 */
import { messageOf, NonRetryableError } from '#shared/errors';

import { stepOutputKey } from '../../step-kit/result-keys';
import { modelImages, stepGateway } from '../../step-kit/step-gateway';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { stripCodeFences } from '../support/code-fences';
import { collectVisionAttachments } from '../support/vision-attachments';
import { writeToWorkspace } from '../support/workspace-output';
import { contextString } from './ai-context';

const DEFAULT_PAGES = 4;

const INSTRUCTION =
  'You are Orvane, a professional AI workflow assistant. Complete the requested transformation precisely and return only the requested output. Do not add explanations, caveats, or extra commentary unless the instructions specifically ask for them.';

/** Sends one prompt, and publishes the answer. */
export const handler: StepHandler = {
  type: 'AI_TRANSFORM',
  async execute(step, context) {
    const { bag, log } = context;
    const inputs = new StepInputs(step.inputs, context);
    const prompt = inputs.text('prompt');
    // The same inputs would give an empty prompt again, so the error is marked as one that a retry
    // cannot mend.
    if (!prompt) {
      throw new NonRetryableError(
        'AI Transform requires a prompt that resolves to non-empty text.',
      );
    }
    // The prompt comes last, behind a rule, so that the instruction stands apart from the context
    // it refers to.
    const content = inputs.isOn('includeContext')
      ? `${await contextString(context)}\n\n---\n\n${prompt}`
      : prompt;
    const sendsImages = inputs.choice('attachments', ['none', 'auto'], 'none') === 'auto';
    // A page limit of 0 counts as not set and becomes 4.
    const images = sendsImages
      ? await collectVisionAttachments(context, inputs.number('maxPages') || DEFAULT_PAGES)
      : [];
    if (images.length > 0) log.info(`Attaching ${images.length} image(s) for vision input.`);
    const rateLimitMode = inputs.choice('rateLimitMode', ['pause', 'fail'], 'pause');
    const gateway = stepGateway(inputs, context, { rateLimitMode });
    log.info(`Running AI step "${step.name}"…`);

    const reply = await gateway.chat(
      [
        { role: 'system', content: INSTRUCTION },
        { role: 'user', content },
      ],
      modelImages(images),
    );
    if (!reply.trim()) {
      throw new Error('AI Transform failed: the provider returned an empty response.');
    }
    // With stripping on, a reply of a json fence around {"a":1} is published as {"a":1}, and the
    // file gets the same text.
    const output = inputs.isOn('stripCodeFences') ? stripCodeFences(reply) : reply;
    const key = stepOutputKey(step, 'aiResult');
    bag.results[key] = output;
    log.info(`AI step produced ${output.length} characters into results.${key}.`);

    const path = inputs.text('outputPath');
    // Without a path the step ends here, with the answer in the results alone.
    if (!path) return;
    try {
      await writeToWorkspace(context, path, output);
    } catch (error) {
      const reason = messageOf(error);
      // The message names the path as it was configured, and the cause keeps the original error.
      throw new Error(`AI output could not be written to "${path}": ${reason}`, { cause: error });
    }
    log.info(`AI output written to ${path}.`);
  },
  summary: (settings) => ({
    prompt: settings.shown('prompt'),
    model: settings.model,
    includeContext: settings.stored('includeContext', 'no'),
    attachments: settings.stored('attachments', 'none'),
    outputKey: settings.key('outputKey', 'aiResult'),
  }),
};
