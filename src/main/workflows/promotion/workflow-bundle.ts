import type { AppTemplateDefinition } from '#shared/records/app';
import type { WorkflowDefinition } from '#shared/workflow/definition';

import { appTemplateRepo } from '../../database/repos/app-template-repo';
import { semanticVersion } from '../../records/read-workflow';
import { idsUnder, subWorkflowCalls } from '../../records/workflow-references';

/** A workflow with everything that it needs to run elsewhere. */
export interface WorkflowBundle {
  readonly kind: 'orvane-workflow-bundle';
  readonly version: 2;
  readonly exportedAt: string;
  readonly workflow: WorkflowDefinition;
  readonly templates: readonly Pick<
    AppTemplateDefinition,
    'id' | 'name' | 'description' | 'template'
  >[];
  /** The workflows that are called, each after those that it calls itself. */
  readonly workflows: readonly WorkflowDefinition[];
}

export function buildWorkflowBundle(workflow: WorkflowDefinition): WorkflowBundle {
  const workflows = calledWorkflows(workflow);
  return {
    kind: 'orvane-workflow-bundle',
    version: 2,
    exportedAt: new Date().toISOString(),
    workflow,
    templates: [...idsUnder('templateId', [workflow, ...workflows])].map(readTemplate),
    workflows,
  };
}

function calledWorkflows(root: WorkflowDefinition): WorkflowDefinition[] {
  const versions = new Map([[root.id, root.workflowVersion]]);
  const found: WorkflowDefinition[] = [];
  collect(root, [root.id]);
  return found;

  function collect(caller: WorkflowDefinition, path: readonly string[]): void {
    for (const { targetId: id, version } of subWorkflowCalls(caller)) {
      if (!id) continue;
      const pinned = versions.get(id);
      if (pinned && pinned !== version) {
        throw new Error(
          `Workflow dependency ${id} is pinned at conflicting versions ${pinned} and ${version}. Split or align the component versions before packaging.`,
        );
      }
      if (path.includes(id)) {
        throw new Error(
          `The workflow bundle contains a sub-workflow cycle: ${[...path, id].join(' -> ')}.`,
        );
      }
      if (pinned) continue;
      versions.set(id, version);
      const called = semanticVersion(id, version);
      if (!called) {
        throw new Error(`Workflow references unavailable child workflow ${id} v${version}.`);
      }
      collect(called, [...path, id]);
      found.push(called);
    }
  }
}

function readTemplate(id: string): WorkflowBundle['templates'][number] {
  const stored = appTemplateRepo.get(id);
  if (!stored) throw new Error(`Workflow references missing template: ${id}.`);
  const { name, description, template } = stored;
  return { id, name, description, template };
}
