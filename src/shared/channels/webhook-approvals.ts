import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Approvals that the user gives from elsewhere. */
export const commands = commandGroup('webhook', {
  remoteApprovalsStatus: {},
  remoteApprovalsConfigure: {},
});

export const contracts = () => ({
  remoteApprovalsStatus: notYet('Approving from elsewhere'),
  remoteApprovalsConfigure: notYet('Approving from elsewhere'),
});
