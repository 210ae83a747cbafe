import { IPC } from '#shared/channels';

import type { IpcClient } from '../../../services/ipc-client';
import { type VariableItem, variableItem } from './variable-group';

/** The secrets that a workflow can read. Only their names are known here. */
export async function secretVariables(ipc: IpcClient, workflowId: string): Promise<VariableItem[]> {
  const [everyones, own] = await Promise.all([
    ipc.invoke(IPC.secrets.list, {}),
    ipc.invoke(IPC.secrets.list, { workflowId }),
  ]);
  const hints = new Map([
    ...everyones.map(({ key }) => [key, 'Global secret'] as const),
    // The workflow's own one counts.
    ...own.map(({ key }) => [key, "This workflow's secret"] as const),
  ]);
  return [...hints]
    .sort(([one], [other]) => one.localeCompare(other))
    .map(([key, hint]) => variableItem(`secrets.${key}`, hint));
}
