import { messageOf } from '#shared/errors';
import { WorkflowCancelledError } from '#shared/workflow/errors';
import type { PreparedAttachment, StepContext } from '#shared/workflow/step-context';

import { NO_PDF_TEXT } from '../../tasks/attachments/extract-text';
import { workerPool } from '../../workers/worker-pool';

/** Less text than this, and a PDF was scanned rather than written. */
const SHORTEST_TEXT = 40;

const PAGE_SCALE = 2;

/** The images for a model that can see: those of the run, and the pages of PDFs without text. */
export async function collectVisionAttachments(
  { bag, log, signal }: Pick<StepContext, 'bag' | 'log' | 'signal'>,
  maxPages: number,
): Promise<PreparedAttachment[]> {
  const images: PreparedAttachment[] = [];
  for (const attachment of bag.attachments) {
    const { name, kind, dataBase64 } = attachment;
    if (!dataBase64) continue;
    if (kind === 'image') images.push(attachment);
    if (kind !== 'pdf' || hasText(attachment)) continue;
    try {
      const pages = await renderPages(dataBase64, maxPages, signal);
      images.push(...pages.map((page, index) => pageImage(`${name} p${index + 1}`, page)));
      log.info(`Rasterised ${pages.length} page(s) of "${name}" for vision reading.`);
    } catch (error) {
      if (signal.aborted) throw new WorkflowCancelledError();
      const reason = messageOf(error);
      log.warn(`Could not rasterise "${name}" for vision: ${reason}`);
    }
  }
  return images;
}

function hasText({ extractedText = '' }: PreparedAttachment): boolean {
  const length = extractedText.replace(/\s+/g, '').length;
  return length >= SHORTEST_TEXT && !extractedText.startsWith(NO_PDF_TEXT);
}

async function renderPages(
  dataBase64: string,
  maxPages: number,
  signal: AbortSignal,
): Promise<readonly string[]> {
  const payload = { dataBase64, maxPages, scale: PAGE_SCALE };
  const { images } = await workerPool.call('pdf', 'pdf:render', payload, { signal });
  return images;
}

/** Pages with photographs come as JPEG, which begins with these letters. */
function pageImage(name: string, dataBase64: string): PreparedAttachment {
  const [ending, mimeType] = dataBase64.startsWith('/9j/')
    ? ['jpg', 'image/jpeg']
    : ['png', 'image/png'];
  return { name: `${name}.${ending}`, mimeType, size: 0, kind: 'image', dataBase64 };
}
