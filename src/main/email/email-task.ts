import type { ParsedEmail } from '#shared/worker-calls/email';
import { type Attachment, ATTACHMENT_LIMITS } from '#shared/records/attachment';
import type { EmailTrigger } from '#shared/records/email-trigger';
import { startOf } from '#shared/text/start-of';

import type { TaskSubmission } from '../task-commands/submit-task';
import { attachmentFilePath } from '../tasks/attachments/materialize-attachments';
import { referenceAttachment } from './reference-files';

const MAX_NAME = 80;
/** Lists of tasks carry their prompts: of longer texts the beginning goes there, and all into a file. */
const MAX_TEXT = 50_000;

/** What a message asks for. Fails when a reference file cannot go along. */
export async function emailToTaskInput(
  email: ParsedEmail,
  {
    workflowId,
    referenceFiles,
    filterFrom,
  }: Pick<EmailTrigger, 'workflowId' | 'referenceFiles' | 'filterFrom'>,
): Promise<TaskSubmission> {
  const { from, fromText, subject, date, messageId, references } = email;
  // Whoever lets in certain senders alone answers no others.
  const replyTo = filterFrom.trim() ? '' : email.replyTo;
  const attachments: Attachment[] = [];
  const taken = new Set<string>();
  const files: { variableName: string; path: string }[] = [];
  for (const { variableName, path } of referenceFiles) {
    const attachment = await referenceAttachment(path);
    attachments.push(attachment);
    files.push({ variableName, path: attachmentFilePath(attachment.name, taken) });
  }
  let { text } = email;
  if (text.length > MAX_TEXT) {
    const file = textFile(text, attachments);
    attachments.push(file);
    text = `${startOf(text, MAX_TEXT)}\n\n[The message goes on in ${attachmentFilePath(file.name, taken)}.]`;
  }
  // An agent that knows of them doesn't look for them in vain.
  const attached = email.attachments.length
    ? `\n\n[Attached to the mail, and still in the mailbox: ${email.attachments.join(', ')}]`
    : '';
  const paths = files.map(({ path }) => path).join(', ');
  return {
    name: startOf(subject, MAX_NAME) || 'Email',
    workflowId,
    prompt: `Subject: ${subject}\nFrom: ${fromText}\n\n${text}${attached}`.trim(),
    attachments,
    input: {
      ...Object.fromEntries(files.map(({ variableName, path }) => [variableName, path])),
      email: { from, fromText, replyTo, subject, body: text, text, date, messageId, references },
      referenceFiles: paths,
      attachments: paths,
      _referenceFiles: files,
    },
  };
}

/** The whole text, as far as there is room for it beside the other files. */
function textFile(text: string, others: readonly Attachment[]): Attachment {
  const used = others.reduce((sum, { size }) => sum + size, 0);
  const room = Math.min(ATTACHMENT_LIMITS.each, ATTACHMENT_LIMITS.together - used);
  const whole = Buffer.from(text);
  const note = '\n[The rest of the message did not fit into this file.]';
  const content =
    whole.length <= room
      ? whole
      : Buffer.concat([whole.subarray(0, Math.max(0, room - note.length)), Buffer.from(note)]);
  return {
    name: 'message.txt',
    mimeType: 'text/plain',
    size: content.length,
    kind: 'text',
    dataBase64: content.toString('base64'),
  };
}
