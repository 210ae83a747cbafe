/*
 * Ties the approval modes of the agent policy to the words and icons that stand for them on
 * screen. The mode type is taken from the policy, so an option with an id the policy does not know
 * fails to compile.
 */
import type { AgentPolicy } from '#shared/agent/policy';

import type { IconName } from '../icon/icons';

export type ApprovalMode = AgentPolicy['approvalMode'];

export interface ApprovalModeOption {
  readonly id: ApprovalMode;
  readonly label: string;
  /** For compact buttons. */
  readonly short: string;
  readonly description: string;
  readonly icon: IconName;
}

/**
 * The tuple type promises at least one entry, so a reader may fall back to the first without a
 * check for undefined. That makes the order matter: the first entry is the fallback.
 */
export const APPROVAL_MODE_OPTIONS: readonly [ApprovalModeOption, ...ApprovalModeOption[]] = [
  {
    id: 'auto',
    label: 'Work without asking',
    short: 'Auto',
    description: 'Changes files and runs commands by itself.',
    icon: 'zap',
  },
  {
    id: 'review',
    label: 'Ask before changes',
    short: 'Review',
    description: 'Waits for your answer before each change and command.',
    icon: 'eye',
  },
  {
    id: 'readOnly',
    label: 'Read only',
    short: 'Read only',
    description: 'Looks and answers, but changes nothing and runs no command.',
    icon: 'lock',
  },
];
