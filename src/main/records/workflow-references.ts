import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { isRecord, type JsonRecord, plainText } from '#shared/workflow/json-value';
import { objectInput, stringInput } from '#shared/workflow/step-inputs';
import { allSteps } from '#shared/workflow/step-tree';

import { appTemplateRepo } from '../database/repos/app-template-repo';
import { readCurrentWorkflow, resolveWorkflowVersion } from './stored-workflow';

/** Workflows that may call each other in a row. */
const MAX_CALL_DEPTH = 8;

/** Fails when the workflow could not run for want of a template or of a workflow that it calls. */
export function checkReferences(workflow: WorkflowDefinition): void {
  validateTemplateReferences(workflow);
  validateSubWorkflowReferences(workflow);
}

export function validateTemplateReferences(workflow: WorkflowDefinition): void {
  const templates = [...idsUnder('templateId', workflow)].map((id) => ({
    id,
    template: appTemplateRepo.get(id),
  }));
  refuse(
    'missing',
    templates.filter(({ template }) => !template),
  );
  refuse(
    'disabled',
    templates.filter(({ template }) => !template?.enabled),
  );

  function refuse(fault: string, faulty: readonly { id: string }[]): void {
    if (faulty.length === 0) return;
    const ids = faulty.map(({ id }) => id).join(', ');
    throw new Error(`Workflow references ${fault} template(s): ${ids}.`);
  }
}

/** The texts that stand under a key such as `templateId`, at any depth. */
export function idsUnder(
  key: string,
  value: unknown,
  found = new Set<string>(),
): ReadonlySet<string> {
  if (Array.isArray(value)) {
    for (const item of value) idsUnder(key, item, found);
  } else if (isRecord(value)) {
    for (const [name, member] of Object.entries(value)) {
      if (name !== key || typeof member !== 'string') idsUnder(key, member, found);
      else if (member.trim()) found.add(member.trim());
    }
  }
  return found;
}

/** The steps that call another workflow, with the workflow and the version that they name. */
export function subWorkflowCalls(workflow: WorkflowDefinition) {
  return allSteps(workflow.steps)
    .filter(({ type }) => type === 'SUB_WORKFLOW')
    .map((step) => ({
      step,
      targetId: stringInput(step, 'workflowId'),
      version: stringInput(step, 'workflowVersion'),
    }));
}

/** What a workflow leads to. */
interface Reach {
  readonly ids: ReadonlySet<string>;
  /** Calls in a row. */
  readonly depth: number;
}

export function validateSubWorkflowReferences(root: WorkflowDefinition): void {
  // Workflows that many others call are walked once, unless they could close a circle here.
  const known = new Map<string, Reach>();
  walk(root, [root.id]);

  function walk(workflow: WorkflowDefinition, path: readonly string[]): Reach {
    const ids = new Set<string>();
    let depth = 0;
    for (const { step, targetId, version } of subWorkflowCalls(workflow)) {
      if (path.includes(targetId)) {
        const names = [...path, targetId].map((id) =>
          id === root.id ? root.name : (readCurrentWorkflow(id)?.name ?? id),
        );
        throw new Error(`Sub-workflow cycle detected: ${names.join(' -> ')}.`);
      }
      if (path.length >= MAX_CALL_DEPTH) {
        throw new Error(`Sub-workflow nesting exceeds the maximum depth of ${MAX_CALL_DEPTH}.`);
      }
      const target = pinnedTarget(step, targetId, version);
      checkMappings(step, target);

      const key = `${targetId}@${version}`;
      let below = known.get(key);
      if (
        !below ||
        path.length + below.depth >= MAX_CALL_DEPTH ||
        path.some((id) => below?.ids.has(id))
      ) {
        below = walk(target, [...path, targetId]);
        known.set(key, below);
      }
      ids.add(targetId);
      for (const id of below.ids) ids.add(id);
      depth = Math.max(depth, below.depth + 1);
    }
    return { ids, depth };
  }
}

/** The very version that a step calls. Fails when it cannot be called. */
export function pinnedTarget(
  step: WorkflowStep,
  targetId: string,
  version: string,
): WorkflowDefinition {
  const current = readCurrentWorkflow(targetId);
  if (!current)
    throw fault(
      step,
      `references missing workflow "${targetId}". Choose one that is on this computer.`,
    );
  if (!current.enabled) throw fault(step, `references disabled workflow "${current.name}".`);
  const pinned = resolveWorkflowVersion(current, version);
  if (pinned) return pinned;
  throw fault(step, `pins unavailable version ${version || '(no version)'} of "${current.name}".`);
}

/** The mappings of a call name only what the called workflow takes and gives. */
function checkMappings(step: WorkflowStep, { contract }: WorkflowDefinition): void {
  const mapping = (key: string): JsonRecord => objectInput(step, key) ?? {};
  const refuse = (what: string, keys: readonly string[]) => {
    if (keys.length > 0) throw fault(step, `${what}: ${keys.join(', ')}.`);
  };
  const { inputs, outputs } = contract;
  if (inputs.length > 0) {
    const mapped = Object.keys(mapping('inputMapping'));
    const taken = new Set(inputs.map(({ key }) => key));
    refuse(
      'maps unknown input(s)',
      mapped.filter((key) => !taken.has(key)),
    );
    refuse(
      'is missing required input mapping(s)',
      inputs
        .filter((field) => field.required && field.defaultValue === undefined)
        .map(({ key }) => key)
        .filter((key) => !mapped.includes(key)),
    );
  }
  if (outputs.length > 0) {
    const given = new Set(outputs.map(({ key }) => key));
    refuse(
      'maps unknown output(s)',
      Object.values(mapping('outputMapping'))
        .map((value) => plainText(value).replace(/^results\./, ''))
        .filter((key) => !given.has(key)),
    );
  }
}

function fault(step: WorkflowStep, what: string): Error {
  return new Error(`Sub-workflow step "${step.name}" ${what}`);
}
