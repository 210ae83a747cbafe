import { NonRetryableError } from '#shared/errors';
import { startOf } from '#shared/text/start-of';
import type { StepContext } from '#shared/workflow/step-context';

import { tellLeftOut } from '../../step-kit/run-turn';
import type { StepInputs } from '../../step-kit/step-inputs';
import { shortenedFiles } from '../../tasks/attachments/attachment-summary';
import { CUT } from '../../tasks/attachments/extract-text';

/** The files of a run, with what stands around their texts. */
const LONGEST_FOR_MODEL = 50_000;

/**
 * The text that a model is to read: that of the step, else the files and the message that started
 * the run. The log tells when it is too long to be read whole.
 */
export function sourceForModel(label: string, inputs: StepInputs, context: StepContext): string {
  const { bag } = context;
  const { attachmentSummary, message } = bag.input;
  const own = inputs.document('source').trim();
  const text =
    own ||
    [attachmentSummary, bag.attachmentSummary, bag.prompt, message]
      .map((candidate) => candidate.trim())
      .find(Boolean);
  if (text && !own) inputs.assertLeftEmpty('source', 'Text');
  if (!text) {
    throw new NonRetryableError(`${label} requires source text, attachments, or input.message.`);
  }
  const shortened = shortenedFiles(bag.attachments);
  if (shortened.length > 0 && text.includes(CUT)) {
    tellLeftOut(context, `The agent reads only the beginning of ${shortened.join(', ')}.`);
  }
  if (text.length <= LONGEST_FOR_MODEL) return text;
  const [read, all] = [LONGEST_FOR_MODEL, text.length].map((count) =>
    count.toLocaleString('en-US'),
  );
  tellLeftOut(context, `The agent reads only the first ${read} of ${all} characters.`);
  return `${startOf(text, LONGEST_FOR_MODEL)}${CUT}`;
}
