/*
 * Turns the records that IPC commands list into entries of one common shape. Each source joins a
 * list command with a function that describes its type of record, and `records` adds what all
 * kinds share. The sources are asked at the same time, but their entries are joined in the order
 * of the array, whichever answers first. A source that fails costs only its own kind and marks the
 * result as partial.
 */
import { IPC } from '#shared/channels';
import type { AppDefinition, AppFormDefinition, AppTemplateDefinition } from '#shared/records/app';
import type { ApiIntegration } from '#shared/records/integration';
import type { Project } from '#shared/records/project';
import { OPENED_FOLDER_WORKFLOW_ID, type Task } from '#shared/records/task';
import type { WorkflowSummary } from '#shared/records/workflow';

import type { IpcClient } from '../../services/ipc-client';
import { statusText } from '../badge/status-text';
import type { IconName } from '../icon/icons';
import type { CommandCenterEntry } from '../navigation/command-entry';

/**
 * What differs from kind to kind. The id, kind, icon and label are filled in by `records`, and
 * this type keeps a description from naming them.
 */
type Facts = Pick<CommandCenterEntry, 'description' | 'path' | 'keywords'>;

/**
 * Doesn't mention the type of the record, so that sources of different records fit into one array.
 */
interface Source {
  load(ipc: IpcClient): Promise<CommandCenterEntry[]>;
}

/** A kind of record: the command that lists them all, and what is shown of each. */
function records<Item extends { readonly id: string; readonly name: string }>(
  kind: CommandCenterEntry['kind'],
  icon: IconName,
  list: (ipc: IpcClient) => Promise<unknown>,
  describe: (item: Item, id: string) => Facts,
): Source {
  // The kind in the id keeps records apart that share an id, such as `project:7` and `task:7`. The
  // entry's id has the raw value, while `describe` gets the encoded one for its path: `a/b`
  // becomes `a%2Fb` and stays a single segment.
  const entryOf = (item: Item): CommandCenterEntry => ({
    id: `${kind}:${item.id}`,
    kind,
    icon,
    label: item.name,
    ...describe(item, encodeURIComponent(item.id)),
  });
  return {
    // Being async, this turns even an error thrown before the first await into a rejection, which
    // `loadRecordEntries` can count. Otherwise it would break off the loop over the sources.
    async load(ipc) {
      const items = await list(ipc);
      // The reply is untyped. Anything but an array gives no entries and doesn't count as a
      // failure, and null items are dropped. An error while describing an item rejects the whole
      // list.
      return Array.isArray(items) ? items.filter((item) => item != null).map(entryOf) : [];
    },
  };
}

/** In the order in which equal results stand. */
const sources: readonly Source[] = [
  records<Project>(
    'project',
    'layers',
    (ipc) => ipc.invoke(IPC.project.list),
    ({ description, status }, id) => ({
      description: description || `Project - ${statusText(status)}`,
      path: `/projects/${id}`,
      keywords: status,
    }),
  ),
  records<Task>(
    'task',
    'tasks',
    (ipc) => ipc.invoke(IPC.task.list),
    ({ description, status, source, workflowId }, id) => ({
      description: description || `Task - ${statusText(status)}`,
      // A folder that was opened has no run to look at.
      path: `/tasks/${id}${workflowId === OPENED_FOLDER_WORKFLOW_ID ? '/workspace' : ''}`,
      keywords: `${status} ${source ?? ''}`,
    }),
  ),
  records<WorkflowSummary>(
    'workflow',
    'workflow',
    (ipc) => ipc.invoke(IPC.workflow.list),
    ({ stepCount, version, enabled }, id) => ({
      description: `${stepCount} steps - v${version}`,
      path: `/workflows/${id}/edit`,
      keywords: enabled ? 'enabled active' : 'disabled inactive',
    }),
  ),
  records<AppDefinition>(
    'app',
    'apps',
    (ipc) => ipc.invoke(IPC.apps.list),
    ({ description, category }, id) => ({
      description: description || 'Orvane app',
      path: `/apps/${id}/edit`,
      keywords: category ?? '',
    }),
  ),
  records<AppFormDefinition>(
    'form',
    'list',
    (ipc) => ipc.invoke(IPC.apps.formsList),
    ({ description, fields }) => ({
      description: description || `${fields.length} fields`,
      path: '/apps',
    }),
  ),
  records<AppTemplateDefinition>(
    'template',
    'file',
    (ipc) => ipc.invoke(IPC.apps.templatesList),
    ({ description, template }, id) => ({
      description: description || `${template.format} template`,
      path: `/apps/templates/${id}/edit`,
      keywords: template.format,
    }),
  ),
  records<ApiIntegration & { readonly endpoints?: readonly unknown[] }>(
    'integration',
    'link',
    (ipc) => ipc.invoke(IPC.integrations.list),
    ({ category, endpoints, baseUrl }, id) => ({
      description: endpoints ? `${category} - ${endpoints.length} endpoints` : category,
      path: `/integrations?edit=${id}`,
      keywords: `${category} ${baseUrl}`,
    }),
  ),
];

/** All records of the user that can be opened, and whether some could not be listed. */
export async function loadRecordEntries(
  ipc: IpcClient,
): Promise<{ entries: readonly CommandCenterEntry[]; isPartial: boolean }> {
  // `Promise.all` would reject at the first failure and lose every list. If two projects load, the
  // tasks fail and one workflow loads, the result is three entries with `isPartial` true.
  const lists = await Promise.allSettled(sources.map((source) => source.load(ipc)));
  return {
    entries: lists.flatMap((list) => (list.status === 'fulfilled' ? list.value : [])),
    isPartial: lists.some((list) => list.status === 'rejected'),
  };
}
