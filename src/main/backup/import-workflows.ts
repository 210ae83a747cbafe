import { setImmediate as nextTurn } from 'node:timers/promises';

import { messageOf } from '#shared/errors';
import type { ImportStrategy } from '#shared/records/backup';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import { isRecord, type JsonRecord, recordOf } from '#shared/workflow/json-value';
import { readWorkflow } from '#shared/workflow/workflow-schema';

import { withTransaction } from '../database/client';
import { openLogins } from '../database/repos/repository-address';
import { workflowRepo } from '../database/repos/workflow-repo';
import { getWorkflow } from '../records/read-workflow';
import { saveVersionedWorkflow } from '../records/stored-workflow';
import { checkReferences } from '../records/workflow-references';
import { tellListsChanged } from './tell-lists-changed';

interface ImportedWorkflows {
  readonly imported: number;
  /** Names of those that were there already. */
  readonly conflicts: readonly string[];
  readonly errors: readonly string[];
}

/** What they replace stays in their history. */
export async function importWorkflows(
  entries: readonly unknown[],
  strategy: ImportStrategy,
): Promise<ImportedWorkflows> {
  const conflicts: string[] = [];
  const errors: string[] = [];
  const fail = (name: string, error: unknown) =>
    errors.push(`Workflow "${name}": ${messageOf(error)}`);

  const ids = new Set(workflowRepo.list().map(({ id }) => id));
  const workflows: WorkflowDefinition[] = [];
  for (const entry of entries) {
    if (!isRecord(entry)) continue;
    const { name, jsonContent } = entry;
    if (typeof name !== 'string' || typeof jsonContent !== 'string' || !name || !jsonContent) {
      continue;
    }
    let id = typeof entry.id === 'string' && entry.id ? entry.id : freeId('imported-wf-', ids);
    const isKnown = ids.has(id);
    if (isKnown && strategy === 'copy') id = freeId('imported-copy-', ids);
    try {
      workflows.push(readEntry({ ...entry, id, name }, jsonContent));
      ids.add(id);
      if (isKnown) conflicts.push(name);
    } catch (error) {
      fail(name, error);
    }
    // Checking thousands of them takes seconds, which the windows need too.
    await nextTurn();
  }

  withTransaction(() => {
    for (const workflow of workflows) store(workflow);
    // They may call each other, in any order.
    const unfit = workflows.filter((workflow) => {
      try {
        checkReferences(workflow);
        return false;
      } catch (error) {
        fail(workflow.name, `${messageOf(error)} It was imported, but is switched off.`);
        return true;
      }
    });
    for (const workflow of unfit) store({ ...workflow, enabled: false });
  });
  if (workflows.length > 0) tellListsChanged({ workflows: workflows.length });
  return { imported: workflows.length, conflicts, errors };
}

/** The definition, under the id, the name and the state that its entry gives it. */
function readEntry(entry: JsonRecord, jsonContent: string): WorkflowDefinition {
  const { id, name, version, enabled = true } = entry;
  const definition = recordOf(JSON.parse(openLogins(jsonContent, String(id))));
  const { workflow, errors } = readWorkflow({
    ...definition,
    id,
    name,
    enabled,
    workflowVersion: version ?? definition.workflowVersion ?? '1.0.0',
  });
  if (workflow) return workflow;
  const [fault] = errors;
  throw new Error([fault?.path, fault?.message].filter(Boolean).join(': '));
}

function store(workflow: WorkflowDefinition): void {
  const previous = getWorkflow(workflow.id);
  saveVersionedWorkflow(workflow, previous ? 'updated' : 'created', previous);
}

function freeId(beginning: string, taken: ReadonlySet<string>): string {
  for (;;) {
    const end = Math.random().toString(36).slice(2, 6).padEnd(4, '0');
    const id = `${beginning}${Date.now()}-${end}`;
    if (!taken.has(id)) return id;
  }
}
