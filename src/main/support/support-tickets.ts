import type { SupportTicket, TicketCategory } from '#shared/records/support-ticket';

import { desktop } from '../../desktop/desktop';
import { accountIdentity } from '../core/account';
import { supportRelayClient } from './support-relay-client';
import { supportWatch } from './support-watch';
import { readAttachments } from './ticket-attachments';
import { supportTicketQueries } from './ticket-queries';

interface TicketDraft {
  readonly title: string;
  readonly category: TicketCategory;
  readonly description: string;
  readonly includeDiagnostics?: boolean | undefined;
  readonly attachmentPaths?: readonly string[] | undefined;
}

/** Sends a ticket with all of its files, or nothing. */
export async function raiseTicket(draft: TicketDraft, version: string): Promise<SupportTicket> {
  const files = await readAttachments(draft.attachmentPaths ?? []);
  const deviceId = accountIdentity.current()?.credential?.machineId ?? '';
  const diagnostics = draft.includeDiagnostics ? collectSupportDiagnostics(version) : undefined;
  const ticket = await seenInLists(
    supportRelayClient.createTicket(draft, deviceId, diagnostics, files),
  );
  supportWatch.follow(ticket);
  return ticket;
}

/** Waits for a change of tickets, so that the next list shows it. */
export async function seenInLists<Result>(change: Promise<Result>): Promise<Result> {
  const result = await change;
  supportTicketQueries.invalidate();
  return result;
}

/** Opens a file of a ticket in the browser. */
export async function openTicketAttachment(ticketId: string, url: string): Promise<void> {
  const { screenshots } = await supportRelayClient.getTicket(ticketId);
  if (!screenshots?.includes(url)) {
    throw new Error('That attachment does not belong to this ticket.');
  }
  if (URL.parse(url)?.protocol !== 'https:') {
    throw new Error('Attachments are only opened over https.');
  }
  await desktop().system.openAddress(url);
}

/** What support needs to know of this computer. Nothing in it is about the user's work. */
const collectSupportDiagnostics = (version: string): string =>
  JSON.stringify(
    {
      version,
      platform: process.platform,
      arch: process.arch,
      node: process.versions.node,
      capturedAt: new Date().toISOString(),
    },
    null,
    2,
  );
