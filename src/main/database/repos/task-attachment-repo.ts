import type { Attachment } from '#shared/records/attachment';

import { Id } from '../../core/ids';
import { getDb, now, withTransaction } from '../client';
import { taskAttachments } from '../schema/tasks';
import { type RecordOf, table } from '../table';

type AttachmentRow = RecordOf<typeof taskAttachments>;

/** A file that goes with a task's prompt. */
export type TaskAttachment = Attachment & Pick<AttachmentRow, 'id' | 'taskId' | 'createdAt'>;

const { dataBase64: _data, textContent: _text, ...outlineColumns } = taskAttachments.columns;
const outlines = table(taskAttachments.name, outlineColumns);

export const taskAttachmentRepo = {
  create(taskId: string, attachment: Attachment): TaskAttachment {
    const { name, mimeType, size, kind, dataBase64, textContent, width, height } = attachment;
    return toAttachment(
      getDb().insert(taskAttachments, {
        id: Id.taskAttachment(),
        taskId,
        name,
        mimeType,
        size,
        kind,
        dataBase64,
        textContent,
        width,
        height,
        createdAt: now(),
      }),
    );
  },

  /** In the order in which they were stored. */
  listByTask: (taskId: string): TaskAttachment[] =>
    getDb()
      .list(taskAttachments, { where: { taskId }, order: ['rowid asc'] })
      .map(toAttachment),

  /** The same without their content, which can be many megabytes. */
  listOutlines: (taskId: string): RecordOf<typeof outlines>[] =>
    getDb().read(
      outlines,
      `SELECT ${outlines.fields.map(({ column }) => column).join(', ')}
       FROM task_attachments WHERE task_id = ? ORDER BY rowid`,
      taskId,
    ),

  replaceForTask: (taskId: string, attachments: readonly Attachment[]): TaskAttachment[] =>
    withTransaction(() => {
      getDb().delete(taskAttachments, { taskId });
      return attachments.map((attachment) => taskAttachmentRepo.create(taskId, attachment));
    }),
};

function toAttachment(row: AttachmentRow): TaskAttachment {
  const { dataBase64, textContent, width, height, ...attachment } = row;
  return {
    ...attachment,
    ...(dataBase64 === null ? {} : { dataBase64 }),
    ...(textContent === null ? {} : { textContent }),
    ...(width === null ? {} : { width }),
    ...(height === null ? {} : { height }),
  };
}
