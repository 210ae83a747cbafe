import { decodeText, detectText } from '#node/text-encoding';
import { isTextLikeFile } from '#shared/attachment-kind';
import { messageOf } from '#shared/errors';
import { ATTACHMENT_LIMITS, type Attachment } from '#shared/records/attachment';
import { startOf } from '#shared/text/start-of';
import type { PreparedAttachment } from '#shared/workflow/step-context';

import { workerPool } from '../../workers/worker-pool';

/** What a prompt has of one file, unless it says otherwise. */
const MAX_EXTRACTED_CHARS = 16_000;
/** Steps get the whole text of every file that a task takes. Only tables may unfold to more. */
const MAX_FILE_CHARS = ATTACHMENT_LIMITS.each;
const MAX_SHEETS = 8;

/** How the text of a PDF without any text begins. */
export const NO_PDF_TEXT = '[This PDF has no selectable text';
const NO_PDF_TEXT_NOTE = `${NO_PDF_TEXT} — it appears to be scanned or image-only. A vision-capable AI step can still read it from the page images.]`;

const WORD_TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml.document';

/** Adds the whole text of a file, or why it cannot be read. Whoever writes a prompt cuts it. Never fails. */
export async function preparePromptAttachment(attachment: Attachment): Promise<PreparedAttachment> {
  const extractedText = await extractText(attachment);
  if (extractedText !== undefined) return { ...attachment, extractedText };
  // Windows send only the beginning of a text beside its bytes.
  const textContent = plainTextIn(attachment) || attachment.textContent;
  return textContent ? { ...attachment, textContent } : attachment;
}

/** Program code and much else has no type of its own: its bytes tell whether it is a text. */
function plainTextIn({ name, mimeType, kind, dataBase64 }: Attachment): string | undefined {
  const mayBeText = kind === 'text' || kind === 'file' || isTextLikeFile({ name, type: mimeType });
  if (!dataBase64 || !mayBeText) return undefined;
  const bytes = Buffer.from(dataBase64.slice(0, 4 * MAX_FILE_CHARS), 'base64');
  const encoding = detectText(bytes)?.encoding;
  return encoding && cutText(decodeText(bytes, encoding), MAX_FILE_CHARS);
}

async function extractText(attachment: Attachment): Promise<string | undefined> {
  const { kind, name, mimeType, dataBase64 } = attachment;
  if (!dataBase64) return undefined;
  if (kind === 'pdf') {
    return orReason('PDF text extraction failed', async () => {
      const { text } = await workerPool.call('pdf', 'pdf:extractFromBase64', { dataBase64 });
      return text.trim() || NO_PDF_TEXT_NOTE;
    });
  }
  if (kind === 'document' && (mimeType === WORD_TYPE || /\.docx$/i.test(name))) {
    return orReason('Word document extraction failed', async () => {
      const payload = { dataBase64 };
      const { text } = await workerPool.call('pdf', 'document:extractDocxFromBase64', payload);
      return text.trim();
    });
  }
  if (kind !== 'spreadsheet') return undefined;
  if (/\.xls$/i.test(name)) {
    return 'Legacy .xls spreadsheets are not parsed for security reasons. Please save the file as .xlsx or CSV.';
  }
  return orReason('Spreadsheet extraction failed', async () => {
    const payload = { dataBase64, maxSheets: MAX_SHEETS };
    const { text } = await workerPool.call('pdf', 'document:extractXlsxFromBase64', payload);
    return text;
  });
}

async function orReason(failure: string, extract: () => Promise<string>): Promise<string> {
  try {
    return cutText(await extract(), MAX_FILE_CHARS);
  } catch (error) {
    return `${failure}: ${messageOf(error)}`;
  }
}

/** Stands behind the beginning of a text. */
export const CUT = '\n...[truncated]';

/** The beginning of a text that is too long for a prompt, with a note that there was more. */
export function cutText(text: string, max = MAX_EXTRACTED_CHARS): string {
  return text.length <= max ? text : startOf(text, max) + CUT;
}
