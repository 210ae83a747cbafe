import { MINUTE, SECOND, answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import {
  EMAIL_TRIGGER_PROVIDERS,
  type EmailTrigger,
  type EmailTriggerTest,
  MOST_REFERENCE_FILES,
} from '#shared/records/email-trigger';

export const events = eventGroup({});

/** E-mail triggers. */
export const commands = commandGroup('emailTrigger', {
  list: {},
  create: {},
  update: {},
  remove: {},
  test: { timeLimit: 2 * MINUTE, slowAfter: 15 * SECOND },
  pollNow: { timeLimit: 5 * MINUTE, slowAfter: 30 * SECOND },
});

const triggerSchema = () =>
  z.object({
    name: z.string(),
    workflowId: z.string(),
    provider: z.enum(EMAIL_TRIGGER_PROVIDERS),
    username: z.string(),
    /** Of the mailbox. Left out or empty, the stored one stays. */
    password: z.string().optional(),
    /** These three count only for a server of one's own, the provider `imap`. */
    host: z.string().optional(),
    port: z.int().positive().max(65_535).optional(),
    secure: z.boolean().optional(),
    folder: z.string().optional(),
    filterFrom: z.string().optional(),
    filterSubject: z.string().optional(),
    dateFrom: z.string().nullish(),
    dateTo: z.string().nullish(),
    attachmentPath: z.string().nullish(),
    referenceFiles: z
      .array(
        z.object({ variableName: z.string().min(1).max(80), path: z.string().min(1).max(2000) }),
      )
      .max(MOST_REFERENCE_FILES)
      .optional(),
    pollSeconds: z.int().positive().optional(),
    enabled: z.boolean().optional(),
  });

export const contracts = () => ({
  /** Newest first. */
  list: answers<readonly EmailTrigger[]>(),
  create: takes(triggerSchema).answers<EmailTrigger>(),
  /** Null when there is no such trigger. */
  update: takes(() =>
    z.object({ id: z.string(), patch: triggerSchema().partial() }),
  ).answers<EmailTrigger | null>(),
  remove: takes(idSchema).answers<{ readonly id: string }>(),
  /** Looks into the mailbox, and starts nothing. */
  test: takes(idSchema).answers<EmailTriggerTest>(),
  /** Looks for new messages at once, and answers how many tasks they started. */
  pollNow: takes(idSchema).answers<{ readonly fired: number }>(),
});
