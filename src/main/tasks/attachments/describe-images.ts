/*
 * Has a vision model put saved images into words and stores each answer as a text file in the
 * workspace. The images that still lack a text are picked first, then a chain of agents that
 * accept images is built, and the images are sent one after another. Success shows in two ways:
 * the saved entry gets its text path, and the result counts it. An image that fails is logged and
 * skipped without stopping the rest.
 */
import { replaceFile } from '#node/files/replace-file';
import type { ResolvedProvider } from '#shared/ai/resolved-provider';
import { providerSupportsVision } from '#shared/ai/vision';
import { messageOf } from '#shared/errors';
import { startOf } from '#shared/text/start-of';
import type { PreparedAttachment } from '#shared/workflow/step-context';

import { createLogger } from '../../core/logger';
import { createAiGateway } from '../../providers/gateway/ai-gateway';
import { providerService } from '../../providers/provider-service';
import { resolveInWorkspace } from '../../security/path-guard';
import { type MaterializedAttachment, textPathOf } from './materialize-attachments';

/**
 * Images beyond these are not sent and count as skipped: of eight pending, at least two are.
 */
const MAX_DESCRIBED_IMAGES = 6;
const MAX_DESCRIPTION_CHARS = 6000;

const DESCRIBE_SYSTEM_PROMPT = [
  'You describe images for a software engineer who cannot see them.',
  'The engineer is about to change code based on what this image shows, so accuracy matters more than brevity.',
  'Report only what is actually visible. Never guess at anything the image does not show, and say so when something is unclear.',
].join(' ');

const logger = createLogger('image-vision');

/**
 * Both counts cover only images that were still waiting for a text; other files appear in neither.
 */
export interface ImageDescriptionResult {
  readonly described: number;
  readonly skipped: number;
  /** Why nothing was described, as a sentence. */
  readonly reason: string | null;
  /** The model that described. */
  readonly model: string | null;
}

/**
 * Narrowed by isImage, so the image data can be sent without another check.
 */
interface Image extends PreparedAttachment {
  readonly dataBase64: string;
}

/**
 * Lets a model that sees describe the saved images for one that does not. Each description lies
 * beside its image and is noted in `materialized`. Never fails.
 */
export async function describeImageAttachments(
  workspaceDir: string,
  attachments: readonly PreparedAttachment[],
  materialized: readonly MaterializedAttachment[],
  options: {
    readonly taskId: string;
    /** The agent that was chosen for the work. Where that stays on this computer, so do the images. */
    readonly providerId?: string | null;
    readonly instruction?: string;
    /**
     * Handed to the gateway and also checked before each image.
     */
    readonly signal?: AbortSignal;
  },
): Promise<ImageDescriptionResult> {
  // The two lists need not line up, so the source index leads from a saved file back to its
  // attachment. An entry that already has a text is left out, so a repeated call does not describe
  // it twice.
  const pending = materialized.flatMap((saved) => {
    const image = attachments[saved.sourceIndex];
    return !saved.textPath && image && isImage(image) ? { saved, image } : [];
  });
  if (pending.length === 0) return { described: 0, skipped: 0, reason: null, model: null };

  // Built only once there is something to describe.
  const chain = visionCapableChain(options.providerId);
  const [first] = chain;
  if (!first) {
    const reason =
      'No vision-capable agent is configured, so the image could not be described for the model.';
    return { described: 0, skipped: pending.length, reason, model: null };
  }

  const { taskId, instruction = '', signal } = options;
  const gateway = createAiGateway(chain, { taskId, signal });
  let described = 0;
  for (const { saved, image } of pending.slice(0, MAX_DESCRIBED_IMAGES)) {
    // The remaining images end up in the skipped count; those already described keep their files.
    if (signal?.aborted) break;
    try {
      const answer = await gateway.chat(
        [
          { role: 'system', content: DESCRIBE_SYSTEM_PROMPT },
          { role: 'user', content: describePrompt(image.name, instruction) },
        ],
        [{ kind: 'image', mimeType: image.mimeType, dataBase64: image.dataBase64 }],
      );
      const description = startOf(answer.trim(), MAX_DESCRIPTION_CHARS);
      // An empty answer writes no file and leaves the entry without a text path.
      if (!description) continue;
      const textPath = textPathOf(saved.filePath);
      const text = descriptionFile(saved, first.model || 'a vision model', description);
      // The file is written before its path is noted. In the other order a failed write would
      // leave an entry that points at a missing file.
      await replaceFile(resolveInWorkspace(workspaceDir, textPath), text);
      saved.textPath = textPath;
      described++;
    } catch (error) {
      // Covers a failed request as well as a failed write; the loop goes on with the next image.
      const { filePath } = saved;
      const details = { taskId, filePath, error: messageOf(error) };
      logger.warn('Could not describe an image attachment', details);
    }
  }
  return {
    described,
    skipped: pending.length - described,
    reason:
      described > 0
        ? null
        : 'A vision agent is configured, but the image could not be described. The file is still on disk.',
    model: described > 0 ? first.model : null,
  };
}

/**
 * An image without data cannot be sent, so it is not taken as pending at all.
 */
function isImage(attachment: PreparedAttachment): attachment is Image {
  return attachment.kind === 'image' && Boolean(attachment.dataBase64);
}

/** Every configured model that accepts images, as an agent of its own. */
export function visionCapableChain(preferredId?: string | null): ResolvedProvider[] {
  // A chosen agent that cannot be resolved ends the search here. Going on would hand the images to
  // agents that the user did not choose.
  if (preferredId && !providerService.resolve(preferredId)) return [];
  return providerService.resolveFailoverChain(preferredId).flatMap((provider) => {
    const { model, models } = provider;
    // The list of models takes precedence, and the single model counts only when that list is
    // empty.
    const candidates = models.length > 0 ? models : model ? [model] : [];
    // A provider with models a and b, of which only b accepts images, yields one entry limited to
    // b. Narrowing the list as well keeps the entry from offering a model that cannot see.
    return candidates
      .filter((candidate) => providerSupportsVision(provider, candidate))
      .map((candidate) => ({ ...provider, model: candidate, models: [candidate] }));
  });
}

function describePrompt(name: string, instruction: string): string {
  // A blank instruction adds no request line, so the prompt does not quote an empty wish.
  const request = instruction.trim();
  return [
    `Describe the attached image (${name}) in enough detail that someone who cannot see it could act on it.`,
    ...(request ? ['', `The engineer's request about this image is: "${request}"`] : []),
    '',
    'Cover, in this order, and omit any that do not apply:',
    '1. What the image is — a UI screenshot, a diagram, a photo of a screen, an error message, a mockup.',
    '2. Every piece of text that is readable, transcribed exactly: labels, buttons, headings, code, error text, values.',
    '3. The layout — what is arranged where, and which elements are grouped, aligned or nested.',
    '4. Colours, spacing and styling, when they look deliberate or look wrong.',
    '5. Anything that appears broken, misaligned, cut off, overlapping or inconsistent.',
    '',
    'Write plain prose and lists. Do not speculate about code you cannot see, and do not suggest a fix.',
  ].join('\n');
}

/**
 * Names the image and its path above the description, so that a reader of the text alone can find
 * the original. The empty last entry ends the file with a line break.
 */
function descriptionFile(
  { name, filePath }: MaterializedAttachment,
  model: string,
  description: string,
): string {
  return [
    `# Description of ${name}`,
    `Produced by ${model} because the coding model cannot view images.`,
    `The image itself is at ${filePath}.`,
    '',
    description,
    '',
  ].join('\n');
}
