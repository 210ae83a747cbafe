/*
 * Turns a stored workflow into a self-contained bundle and turns a file back into checked
 * definitions. On the way out, the calls are followed first, and the templates are then gathered
 * from the root and all workflows found. On the way in, the outer shape is parsed first, then each
 * definition is read, and only then is the whole set compared. Both directions end in the same
 * check, so what is exported has met the rule that an import has to meet.
 */
import { z } from 'zod';

import type { WorkflowDefinition } from '#shared/workflow/definition';
import { isRecord } from '#shared/workflow/json-value';
import { readWorkflow } from '#shared/workflow/workflow-schema';

import { appTemplateRepo } from '../../database/repos/app-template-repo';
import { semanticVersion } from '../../records/read-workflow';
import { idsUnder, subWorkflowCalls } from '../../records/workflow-references';
import {
  type BundledTemplate,
  type BundledWorkflows,
  bundledTemplateSchema,
  type BundleLabel,
  checkBundled,
} from './bundled-workflows';

/** A workflow as a file. Apps travel with the same, and a form. */
export interface WorkflowBundle extends BundledWorkflows {
  readonly kind: typeof KIND;
  readonly version: 2;
  readonly exportedAt: string;
}

const KIND = 'orvane-workflow-bundle';

/**
 * Workflows stay unknown here because readDefinition checks them later, with a message that says
 * which one failed. A bundle without the workflows field counts as one that brings none.
 */
const bundleSchema = z.object({
  kind: z.literal(KIND),
  version: z.union([z.literal(1), z.literal(2)]),
  exportedAt: z.string(),
  workflow: z.unknown(),
  templates: z.array(bundledTemplateSchema.extend({ id: z.string().min(1) })),
  workflows: z.array(z.unknown()).default([]),
});

export const buildWorkflowBundle = (workflow: WorkflowDefinition): WorkflowBundle => ({
  kind: KIND,
  version: 2,
  exportedAt: new Date().toISOString(),
  ...collectWorkflows(workflow, 'workflow bundle'),
});

/** What a bundle holds, or a file that holds nothing but a workflow, as older ones do. */
export function readWorkflowBundle(value: unknown): BundledWorkflows {
  if (isRecord(value) && value.kind === KIND) {
    const { templates, ...documents } = bundleSchema.parse(value);
    // Ids are compared without surrounding blanks, so "AT1" and "AT1 " count as duplicates.
    const ids = templates.map(({ id }) => id.trim());
    if (new Set(ids).size < ids.length) {
      throw new Error('The workflow bundle contains duplicate template ids.');
    }
    return checkedWorkflows({ templates, ...documents }, 'workflow bundle');
  }
  // Whatever lacks the bundle's kind ends up here, even null or a string, and is left to
  // readDefinition to refuse. The search for templates comes first, so that a file in need of them
  // gets advice on what to do.
  if (idsUnder('templateId', value).size > 0) {
    throw new Error(
      'This legacy workflow references templates that were not included. Ask the publisher to upload it again.',
    );
  }
  return checkedWorkflows({ workflow: value, templates: [], workflows: [] }, 'workflow bundle');
}

/** What a bundle holds that nobody has checked yet. */
interface Unchecked {
  readonly workflow: unknown;
  readonly templates: readonly BundledTemplate[];
  readonly workflows: readonly unknown[];
}

/** Fails with what is missing, left over or wrong. Whatever passes can be installed. */
export function checkedWorkflows(unchecked: Unchecked, label: BundleLabel): BundledWorkflows {
  const { templates } = unchecked;
  const bundled = {
    templates,
    workflow: readDefinition(unchecked.workflow, `The ${label} is invalid`),
    workflows: unchecked.workflows.map((document) => {
      // The name serves the message alone and is read before validation, when the document may
      // still be anything.
      const name = isRecord(document) ? String(document.name) : '';
      return readDefinition(document, `Bundled workflow "${name}" is invalid`);
    }),
  };
  checkBundled(bundled, label);
  return bundled;
}

function readDefinition(document: unknown, failure: string): WorkflowDefinition {
  const { workflow, errors } = readWorkflow(document);
  // Only the first error reaches the user; the others are dropped.
  if (workflow) return workflow;
  throw new Error(`${failure}: ${errors[0]?.message ?? 'validation failed'}`);
}

/** The workflow as it is stored now, with what belongs to it. Fails while any of that is missing. */
export function collectWorkflows(
  workflow: WorkflowDefinition,
  label: BundleLabel,
): BundledWorkflows {
  const workflows = calledWorkflows(workflow);
  // The ids come as a set, so a template that several workflows use is read and packed once.
  const templates = [...idsUnder('templateId', [workflow, ...workflows])].map(readTemplate);
  const collected = { workflow, templates, workflows };
  checkBundled(collected, label);
  return collected;
}

/** Each after those that it calls itself. */
function calledWorkflows(root: WorkflowDefinition): WorkflowDefinition[] {
  // Holds the one version accepted for each id, the root's included. A call back to the root at
  // its own version therefore ends there, and one at another version is a conflict.
  const versions = new Map([[root.id, root.workflowVersion]]);
  const found: WorkflowDefinition[] = [];
  collect(root);
  return found;

  function collect(caller: WorkflowDefinition): void {
    for (const { targetId: id, version } of subWorkflowCalls(caller)) {
      if (!id) continue;
      const pinned = versions.get(id);
      // A bundle has room for one version of a workflow: if the root calls B at 1.0.0 and its
      // child calls B at 1.1.0, packing fails here.
      if (pinned && pinned !== version) {
        throw new Error(
          `Workflow dependency ${id} is pinned at conflicting versions ${pinned} and ${version}. Split or align the component versions before packaging.`,
        );
      }
      if (pinned) continue;
      // Must be noted before descending, since otherwise workflows that call each other would
      // recurse without end.
      versions.set(id, version);
      const called = semanticVersion(id, version);
      if (!called) {
        throw new Error(`Workflow references unavailable child workflow ${id} v${version}.`);
      }
      collect(called);
      // Added only after its own calls: if the root calls A and A calls B, the result is B, A. The
      // root itself is not in the list.
      found.push(called);
    }
  }
}

function readTemplate(id: string): BundledTemplate {
  const stored = appTemplateRepo.get(id);
  if (!stored) throw new Error(`Workflow references missing template: ${id}.`);
  // Picks the fields that travel; anything else on the stored record stays out of the bundle.
  const { name, description, template } = stored;
  return { id, name, description, template };
}
