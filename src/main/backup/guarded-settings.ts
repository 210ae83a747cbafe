import { desktop } from '../../desktop/desktop';
import { dialogParent } from '../core/dialog-parent';

/**
 * What keeps agents, programs and servers in their place, by how the keys begin. A file of settings may
 * be a stranger's: these are taken in only when the user agrees to them by name.
 */
const GUARDED = {
  'agent.policy': 'What agents may do without asking',
  'governance.policy.v1': 'The governance policy',
  'governance.audit-export.': 'Where the audit log is sent',
  'configuration.review.policy': 'Who reviews changes',
  'remoteApprovals.': 'Approvals from other devices',
  'notifications.email': 'Mail accounts and their servers',
  'notifications.slack': 'Notifications to Slack',
  'notifications.webhookProviders': 'Notifications to other services',
  'mcpServer.': 'What Orvane offers to other programs',
  'webhook.': 'Whether services can reach this computer',
  'toolchain.': 'Where Node, Python and Java come from',
  'build.sandbox.': 'The sandbox that builds run in',
} as const;

const nameOf = (key: string): string | undefined =>
  Object.entries(GUARDED).find(([beginning]) => key.startsWith(beginning))?.[1];

export const isGuarded = (key: string): boolean => nameOf(key) !== undefined;

/** Asks whether these may be taken in, too. */
export async function confirmGuarded(keys: readonly string[]): Promise<boolean> {
  if (keys.length === 0) return true;
  const names = new Set(keys.map(nameOf));
  const { button } = await desktop().dialogs.message(
    {
      kind: 'warning',
      title: 'Change what protects you?',
      message: 'This file also changes settings that protect you.',
      detail: [
        ...[...names].map((name) => `• ${name}`),
        '',
        'Take them over only if you know who made the file. Everything else is imported either way.',
      ].join('\n'),
      buttons: ['Take them over', 'Keep mine'],
      defaultButton: 1,
      cancelButton: 1,
    },
    dialogParent(),
  );
  return button === 0;
}
