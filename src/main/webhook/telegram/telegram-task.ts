/*
 * Turns a Telegram message into the submission of a task. Its files are downloaded first, one
 * after another, and those that succeed go into the submission twice: with their content as
 * attachments, and as paths in the input for the steps of the workflow. A file that fails is left
 * out and does not stop the run. The prompt is then rendered from the trigger's template, with the
 * message's text or, if it has none, a description of its media.
 */
import { type Attachment, ATTACHMENT_LIMITS } from '#shared/records/attachment';
import type { WebhookTrigger } from '#shared/records/webhook';
import {
  attachmentKind,
  describeMedia,
  type TelegramFileRef,
  type TelegramMessage,
} from '#shared/triggers/services/telegram-message';
import { renderWebhookPrompt } from '#shared/triggers/webhook-services';

import { createLogger } from '../../core/logger';
import type { TaskSubmission } from '../../task-commands/submit-task';
import { attachmentFilePath } from '../../tasks/attachments/materialize-attachments';
import type { ChatReplyContext } from '../chat-reply-context';
import { taskName } from '../task-name';
import { telegramFile } from './telegram-api';

const CORRECTION =
  '(This corrects an earlier message, which has started a run of its own. Do only what has changed.)';

const log = createLogger('telegram');

/** What a message asks for, with its files. Those that cannot be fetched are named in the text. */
export async function telegramMessageToTaskInput(
  { chatId, messageId, sender, text, files, isCorrection }: TelegramMessage,
  { id: triggerId, workflowId, promptTemplate }: WebhookTrigger,
  token: string,
): Promise<TaskSubmission> {
  const attachments: Attachment[] = [];
  // Grows in step with attachments and in the order of the message, so found[0] is the first file
  // that was really fetched.
  const found: { name: string; kind: string; path: string; mimeType: string }[] = [];
  for (const file of files) {
    const attachment = await downloadTelegramFile(token, file);
    if (!attachment) continue;
    const { name, mimeType } = attachment;
    attachments.push(attachment);
    // The kind is Telegram's own, such as voice, and not that of the attachment, which may be a
    // plain file. The search for voicePath below depends on this.
    found.push({ name, kind: file.kind, path: attachmentFilePath(name), mimeType });
  }
  // Describes the files of the message, not those found, so a skipped one is still named when
  // there is no text.
  const said = text || describeMedia(files);
  const channel: ChatReplyContext = { provider: 'telegram', triggerId, chatId, messageId, sender };
  // The note about a correction goes into the prompt alone; the task's name and input.text stay
  // free of it.
  return {
    name: taskName(said),
    workflowId,
    prompt: renderWebhookPrompt(promptTemplate, {
      text: isCorrection ? `${CORRECTION}\n\n${said}` : said,
      sender,
    }),
    attachments,
    input: {
      text,
      sender,
      channel,
      telegram: { chatId, messageId },
      attachments: found.map(({ path }) => path).join(', '),
      attachment: found[0]?.path ?? '',
      voicePath: found.find(({ kind }) => kind === 'voice' || kind === 'audio')?.path ?? '',
      files: found,
    },
  };
}

/** Undefined, with a line in the log, when the file is too large or cannot be had. */
async function downloadTelegramFile(
  token: string,
  file: TelegramFileRef,
): Promise<Attachment | undefined> {
  const { fileId, fileName: name, mimeType, size } = file;
  // The stated size spares a useless download. The same limit is passed on to telegramFile for the
  // content itself.
  if (size > ATTACHMENT_LIMITS.each) {
    log.warn('Skipping oversized Telegram file', { name, size });
    return undefined;
  }
  if (!token) return undefined;
  try {
    const content = await telegramFile(token, fileId, ATTACHMENT_LIMITS.each);
    // Covers both a file that Telegram no longer has and one without content.
    if (!content?.length) return undefined;
    return {
      name,
      mimeType,
      size: content.length,
      kind: attachmentKind(file),
      dataBase64: content.toString('base64'),
    };
  } catch (error) {
    log.warn('Telegram file download failed', { name, error });
    return undefined;
  }
}
