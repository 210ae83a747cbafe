import type { EmailReferenceFile, EmailTrigger } from '#shared/records/email-trigger';

import { getDb, now, safeParse } from '../client';
import { emailTriggers } from '../schema/triggers';
import type { RecordOf } from '../table';

export type EmailTriggerRow = RecordOf<typeof emailTriggers>;

/** How far the mailbox was read. The poller writes it, never the user. */
type PollState = Pick<
  EmailTriggerRow,
  'lastUid' | 'uidValidity' | 'lastError' | 'missedMessage' | 'lastTriggeredAt'
>;

export type NewEmailTrigger = Omit<EmailTriggerRow, keyof PollState | 'createdAt' | 'updatedAt'>;

/** Nothing is known of the folder: the next poll only notes where it stands, and starts nothing. */
export const NO_BASELINE = { lastUid: -1, uidValidity: null } as const;

export const emailTriggerRepo = {
  /** Newest first. */
  list: (): EmailTrigger[] => list({}),
  listEnabled: (): EmailTrigger[] => list({ enabled: true }),

  get(id: string): EmailTrigger | null {
    const row = emailTriggerRepo.getRow(id);
    return row && toTrigger(row);
  },

  /** With the encrypted password and the poll state, for the poller. */
  getRow: (id: string): EmailTriggerRow | null => getDb().one(emailTriggers, { id }),

  create(trigger: NewEmailTrigger): EmailTrigger {
    const time = now();
    return toTrigger(
      getDb().insert(emailTriggers, {
        ...trigger,
        ...NO_BASELINE,
        lastTriggeredAt: null,
        lastError: null,
        missedMessage: null,
        createdAt: time,
        updatedAt: time,
      }),
    );
  },

  /**
   * Writes what the patch holds and returns the trigger, or null when there is none. Whoever changes it
   * has seen which message it missed.
   */
  update(id: string, patch: Partial<Omit<NewEmailTrigger, 'id'>>): EmailTrigger | null {
    getDb().update(emailTriggers, { id }, { ...patch, missedMessage: null, updatedAt: now() });
    return emailTriggerRepo.get(id);
  },

  setState(id: string, state: Partial<PollState>): void {
    getDb().update(emailTriggers, { id }, state);
  },

  remove: (id: string): void => void getDb().delete(emailTriggers, { id }),
};

function list(where: { enabled?: boolean }): EmailTrigger[] {
  return getDb()
    .list(emailTriggers, { where, order: ['createdAt desc', 'rowid desc'] })
    .map(toTrigger);
}

function toTrigger(row: EmailTriggerRow): EmailTrigger {
  const {
    passwordEnc,
    lastUid: _,
    uidValidity: __,
    referenceFilesJson,
    missedMessage,
    ...trigger
  } = row;
  return {
    ...trigger,
    lastError: trigger.lastError ?? missedMessage,
    hasPassword: Boolean(passwordEnc),
    referenceFiles: normalizeEmailReferenceFiles(referenceFilesJson, trigger.attachmentPath),
  };
}

/** The complete entries of the stored list, or else the paths of the older single field. */
export function normalizeEmailReferenceFiles(
  referenceFilesJson: string | null,
  attachmentPath: string | null,
): EmailReferenceFile[] {
  const stored = safeParse<unknown>(referenceFilesJson, []);
  const files = (Array.isArray(stored) ? stored : [])
    .map((file) => ({
      variableName: String(file?.variableName ?? '').trim(),
      path: String(file?.path ?? '').trim(),
    }))
    .filter(({ variableName, path }) => variableName && path);
  if (files.length > 0) return files;
  return (attachmentPath ?? '')
    .split(/[\r\n,]/)
    .map((path) => path.trim())
    .filter(Boolean)
    .map((path, index) => ({
      variableName: index === 0 ? 'cvPath' : `referenceFile${index + 1}`,
      path,
    }));
}
