/*
 * Turns what is entered for a mailbox trigger into a stored row, and lets that mailbox be tested
 * or polled. Creating and updating take the same path: texts are trimmed and the password
 * encrypted, names and workflow are checked, server, dates and reference files are normalized, and
 * only then is the repository written. Along that path undefined means "not entered", while an
 * empty text or null is a value of its own. Testing reads the mailbox at once and answers with a
 * sentence; polling is left to `pollMailbox`.
 */
import {
  type EmailReferenceFile,
  type EmailTrigger,
  type EmailTriggerTest,
  LEAST_POLL_SECONDS,
} from '#shared/records/email-trigger';

import { recordAudit } from '../audit/audit';
import { decryptSecret, encryptSecret } from '../core/crypto';
import { Id } from '../core/ids';
import { stripUndefined, withTransaction } from '../database/client';
import { emailTriggerRepo, NO_BASELINE } from '../database/repos/email-trigger-repo';
import { assertSameServer } from '../settings/notification-accounts';
import { assertWorkflowRunnable } from '../task-commands/trigger-workflow';
import { normalizeDateRange } from './date-window';
import { mailServer, type ServerInput } from './mail-server';
import { isSameFolder, withFolder } from './mailbox';
import { describeMailboxFailure } from './mailbox-failure';
import { pollMailbox } from './poll-mailbox';
import { normalizeReferenceFiles } from './reference-files';

/** A trigger as somebody enters it. */
interface TriggerInput extends ServerInput {
  readonly name: string;
  readonly workflowId: string;
  readonly username: string;
  /**
   * A trigger may be created without one: the row then holds null, and neither a test nor a poll
   * connects until a password is set.
   */
  readonly password?: string | undefined;
  readonly folder?: string | undefined;
  readonly filterFrom?: string | undefined;
  readonly filterSubject?: string | undefined;
  readonly dateFrom?: string | null | undefined;
  readonly dateTo?: string | null | undefined;
  readonly attachmentPath?: string | null | undefined;
  readonly referenceFiles?: readonly EmailReferenceFile[] | undefined;
  readonly pollSeconds?: number | undefined;
  readonly enabled?: boolean | undefined;
}

/** Mailboxes whose new messages start workflows. */
export const emailTriggerService = {
  /** Newest first. */
  list: (): EmailTrigger[] => emailTriggerRepo.list(),

  create(input: TriggerInput): EmailTrigger {
    // An omitted interval becomes 120 seconds. One below the minimum is raised to it further down,
    // not refused.
    const { workflowId, provider, enabled = true, pollSeconds = 120 } = input;
    // The undefined fields have to go before the spread below, or a folder that was not entered
    // would overwrite the default 'INBOX' with undefined.
    const { name = '', username = '', ...entered } = stripUndefined(fieldsOf(input));
    assertNamed(name, username);
    assertWorkflowRunnable(workflowId, enabled);
    const trigger = emailTriggerRepo.create({
      folder: 'INBOX',
      filterFrom: '',
      filterSubject: '',
      attachmentPath: null,
      passwordEnc: null,
      ...entered,
      ...mailServer(input),
      ...normalizeDateRange(input),
      id: Id.emailTrigger(),
      name,
      username,
      workflowId,
      provider,
      enabled,
      referenceFilesJson: JSON.stringify(
        normalizeReferenceFiles(input.referenceFiles, input.attachmentPath),
      ),
      pollSeconds: Math.max(LEAST_POLL_SECONDS, pollSeconds),
    });
    recordAudit({ action: 'Email Trigger Created', newValue: { id: trigger.id, provider } });
    return trigger;
  },

  /** Null when there is no such trigger. */
  update(id: string, patch: Partial<TriggerInput>): EmailTrigger | null {
    const stored = emailTriggerRepo.getRow(id);
    if (!stored) return null;
    const { workflowId, provider, enabled, pollSeconds, referenceFiles } = patch;
    const entered = fieldsOf(patch);
    // A blank name is refused, not replaced by the stored one: "  " is trimmed to "", and `??`
    // falls back only on null or undefined.
    assertNamed(entered.name ?? stored.name, entered.username ?? stored.username);
    const isOn = enabled ?? stored.enabled;
    // One whose workflow has gone can still be switched off.
    if (isOn || workflowId) {
      assertWorkflowRunnable(workflowId ?? stored.workflowId, isOn);
    }
    // Host, port and security belong to the provider. When that changes, the stored ones are not
    // carried over, so a switch to a provider without a known server throws unless a host comes
    // with the patch.
    const isSameService = !provider || provider === stored.provider;
    const server = mailServer({
      provider: provider ?? stored.provider,
      host: patch.host ?? (isSameService ? stored.host : undefined),
      port: patch.port ?? (isSameService ? stored.port : undefined),
      secure: patch.secure ?? (isSameService ? stored.secure : undefined),
    });
    // Needed only when the stored password would be kept for the new settings. An empty password
    // in the patch counts as none, so it does not skip this check.
    if (stored.passwordEnc && !entered.passwordEnc) assertSameServer(stored, server);
    // The range is rebuilt from both ends even if the patch has just one, and the other comes from
    // the row. With neither, spreading `false` adds nothing.
    const hasDates = patch.dateFrom !== undefined || patch.dateTo !== undefined;
    const hasFiles = referenceFiles !== undefined || patch.attachmentPath !== undefined;
    // Fields missing from the patch are undefined here. They are stripped before the folders are
    // compared, or a username that was not entered would look like another mailbox.
    const changes = {
      ...entered,
      ...server,
      ...(hasDates &&
        normalizeDateRange({
          dateFrom: patch.dateFrom ?? stored.dateFrom,
          dateTo: patch.dateTo === undefined ? stored.dateTo : patch.dateTo,
        })),
      ...(hasFiles && {
        referenceFilesJson: JSON.stringify(
          normalizeReferenceFiles(
            referenceFiles,
            patch.attachmentPath === undefined ? stored.attachmentPath : patch.attachmentPath,
          ),
        ),
      }),
      workflowId,
      provider,
      enabled,
      pollSeconds: pollSeconds && Math.max(LEAST_POLL_SECONDS, pollSeconds),
    };
    // The messages of another folder are old ones, and numbered anew.
    const staysInFolder = isSameFolder(stored, { ...stored, ...stripUndefined(changes) });
    // The reset and the new settings are committed together, so a poll cannot meet the new folder
    // with the old position. Host, username and folder decide this; a new filter or port keeps the
    // position.
    return withTransaction(() => {
      if (!staysInFolder) emailTriggerRepo.setState(id, NO_BASELINE);
      return emailTriggerRepo.update(id, changes);
    });
  },

  /** The tasks that it started stay. */
  remove(id: string): void {
    emailTriggerRepo.remove(id);
    recordAudit({ action: 'Email Trigger Deleted', oldValue: { id } });
  },

  /** Looks into the mailbox, and starts nothing. */
  async test(id: string): Promise<EmailTriggerTest> {
    const trigger = emailTriggerRepo.getRow(id);
    // Obstacles come back as a result with a message. A paused trigger can be tested too, whereas
    // a poll of it returns 0 at once.
    if (!trigger) return { ok: false, message: 'Trigger not found.' };
    if (!trigger.passwordEnc) return { ok: false, message: 'Set the mailbox app password first.' };
    const password = decryptSecret(trigger.passwordEnc);
    try {
      const status = await withFolder(trigger, password, (client) =>
        client.status(trigger.folder, { messages: true, unseen: true }),
      );
      // The counts cover the whole folder, without the trigger's filters or dates. A status
      // without numbers reads as "0 unread of 0".
      const { messages = 0, unseen = 0 } = status || {};
      const found = `${unseen} unread of ${messages}`;
      return { ok: true, message: `Connected to ${trigger.username} — ${found}.` };
    } catch (error) {
      return { ok: false, message: `Connection failed: ${describeMailboxFailure(error, trigger)}` };
    }
  },

  /** Starts a task for each new message, and answers how many. It never fails. */
  pollOnce: (id: string): Promise<number> => pollMailbox(id),
};

/** What a trigger keeps of the texts that somebody entered. */
function fieldsOf({ password, folder, attachmentPath, ...input }: Partial<TriggerInput>) {
  // A blank folder becomes 'INBOX' and a blank attachment path null. An empty password becomes
  // undefined, so saving a form with that field left blank does not encrypt an empty text. The
  // password itself is not trimmed.
  return {
    name: input.name?.trim(),
    username: input.username?.trim(),
    passwordEnc: password ? encryptSecret(password) : undefined,
    folder: folder === undefined ? undefined : folder.trim() || 'INBOX',
    filterFrom: input.filterFrom?.trim(),
    filterSubject: input.filterSubject?.trim(),
    attachmentPath: attachmentPath === undefined ? undefined : attachmentPath?.trim() || null,
  };
}

function assertNamed(name: string, username: string): void {
  if (!name) throw new Error('A trigger name is required.');
  if (!username) throw new Error('The mailbox address (username) is required.');
}
