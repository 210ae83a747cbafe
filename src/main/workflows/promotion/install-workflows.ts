import type { WorkflowDefinition } from '#shared/workflow/definition';
import { isRecord } from '#shared/workflow/json-value';
import { stringInput } from '#shared/workflow/step-inputs';

import { recordAudit } from '../../audit/audit';
import { sha256 } from '../../core/crypto';
import { Id } from '../../core/ids';
import { withTransaction } from '../../database/client';
import { appTemplateRepo } from '../../database/repos/app-template-repo';
import { subWorkflowCalls } from '../../records/workflow-references';
import { createWorkflow, updateWorkflow } from '../edit-workflow';
import { type BundledTemplate, type BundledWorkflows, inCallOrder } from './bundled-workflows';

/** How the records of a bundle are named and found again. */
export interface Installation {
  /** Follows every name, such as "(imported)". */
  readonly suffix: string;
  /** The marketplace's item. Who installs it again gets the same records, and no copies. */
  readonly marketplaceItem?: string;
  /** The record that an earlier installation made, to be replaced by this one. */
  readonly existingId?: string;
}

const NEW_IDS = {
  template: ['AT', Id.appTemplate],
  workflow: ['WF', Id.workflow],
  form: ['AF', Id.appForm],
  app: ['AP', Id.app],
} as const;

/** The id of an installed record. `name` tells it from others of its kind in the bundle. */
export function installedId(
  kind: keyof typeof NEW_IDS,
  name: string,
  { marketplaceItem }: Installation,
): string {
  const [prefix, newId] = NEW_IDS[kind];
  if (marketplaceItem === undefined) return newId();
  const resource = kind === 'app' ? kind : `${kind}:${name}`;
  return prefix + sha256(`${marketplaceItem}\0${resource}`).slice(0, 20);
}

/** Stores all that a checked bundle holds, or nothing, and answers its workflow. */
export const installWorkflows = (
  bundled: BundledWorkflows,
  installation: Installation,
): WorkflowDefinition =>
  withTransaction(() => {
    const { suffix, existingId } = installation;
    const templateIds = new Map(
      bundled.templates.map((template) => [
        template.id.trim(),
        installTemplate(template, installation),
      ]),
    );
    const workflowIds = new Map<string, string>();
    const install = (workflow: WorkflowDefinition): WorkflowDefinition => {
      const isUpdate = workflow === bundled.workflow && existingId !== undefined;
      const id = isUpdate ? existingId : installedId('workflow', workflow.id, installation);
      workflowIds.set(workflow.id, id);
      const installed = {
        ...withNewReferences(workflow, templateIds, workflowIds),
        id,
        name: `${workflow.name} ${suffix}`,
        enabled: true,
      };
      return isUpdate
        ? updateWorkflow(id, installed, { byMarketplace: true })
        : createWorkflow(installed);
    };
    const called = inCallOrder(bundled).filter((workflow) => workflow !== bundled.workflow);
    for (const workflow of called) install(workflow);
    return install(bundled.workflow);
  });

function installTemplate(
  { id, name, description, template }: BundledTemplate,
  installation: Installation,
): string {
  const stored = appTemplateRepo.upsert({
    id: installedId('template', id || name, installation),
    name: `${name.trim()} ${installation.suffix}`,
    description: description.trim(),
    enabled: true,
    template,
  });
  recordAudit({
    action: 'App Template Created',
    newValue: { id: stored.id, name: stored.name },
  });
  return stored.id;
}

type NewIds = ReadonlyMap<string, string>;

/** A copy that refers to the installed templates and workflows. */
function withNewReferences(
  workflow: WorkflowDefinition,
  templateIds: NewIds,
  workflowIds: NewIds,
): WorkflowDefinition {
  const copy = structuredClone(workflow);
  replaceTemplateIds(copy, templateIds);
  for (const { step, targetId } of subWorkflowCalls(copy)) {
    step.inputs.workflowId = workflowIds.get(targetId) ?? stringInput(step, 'workflowId');
  }
  return copy;
}

function replaceTemplateIds(value: unknown, ids: NewIds): void {
  if (Array.isArray(value)) {
    for (const item of value) replaceTemplateIds(item, ids);
  } else if (isRecord(value)) {
    for (const [key, member] of Object.entries(value)) {
      if (key !== 'templateId' || typeof member !== 'string') replaceTemplateIds(member, ids);
      else value[key] = ids.get(member.trim()) ?? member;
    }
  }
}
