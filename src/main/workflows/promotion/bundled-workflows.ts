/*
 * Describes a workflow packed together with the templates and child workflows that it refers to,
 * and checks that such a bundle is complete, without extras and free of call cycles. The check and
 * the installation share one depth-first walk over the sub-workflow calls, which also compares
 * pinned versions.
 */
import { z } from 'zod';

import { appTemplateSchema } from '#shared/forms/template';
import type { WorkflowDefinition } from '#shared/workflow/definition';

import { idsUnder, subWorkflowCalls } from '../../records/workflow-references';

/** A workflow with everything that it needs to run elsewhere. */
export interface BundledWorkflows {
  readonly workflow: WorkflowDefinition;
  readonly templates: readonly BundledTemplate[];
  /** The workflows that are called, each at the version that its callers pin. */
  readonly workflows: readonly WorkflowDefinition[];
}

export type BundledTemplate = z.infer<typeof bundledTemplateSchema>;

/**
 * A missing description becomes an empty string, so the inferred type has it as a plain string.
 * The template must have content.
 */
export const bundledTemplateSchema = z.object({
  id: z.string(),
  name: z.string().min(1),
  description: z.string().default(''),
  template: appTemplateSchema.extend({ content: z.string().min(1) }),
});

/** Names the kind of a bundle in messages. */
export type BundleLabel = 'app bundle' | 'workflow bundle';

/** Fails unless a bundle holds exactly what its workflows refer to. */
export function checkBundled(bundled: BundledWorkflows, label: BundleLabel): void {
  const { workflow: root, workflows, templates } = bundled;
  // Does nothing for an empty list, so each check can pass its leftovers straight in.
  const refuse = (fault: string, ids: Iterable<string>) => {
    const list = [...ids].join(', ');
    if (list) throw new Error(`The ${label} ${fault}: ${list}.`);
  };
  // Trimmed in the same way as the keys by which installWorkflows later finds the installed
  // templates.
  const templateIds = new Set(templates.map(({ id }) => id.trim()));
  refuse(
    'is missing template definition(s)',
    [...idsUnder('templateId', [root, ...workflows])].filter((id) => !templateIds.has(id)),
  );

  // Ids a, b, a make a set of two for three workflows. The walk below looks children up by id and
  // would silently keep just the last of them.
  const ids = new Set(workflows.map(({ id }) => id));
  if (ids.size < workflows.length) {
    throw new Error(`The ${label} contains duplicate child workflow ids.`);
  }
  if (ids.has(root.id)) {
    throw new Error(`The ${label} repeats the root workflow as a child dependency.`);
  }
  for (const workflow of [root, ...workflows]) {
    // A call back to the root is not reported as missing; the walk below reports it as a cycle.
    const called = new Set(calls(workflow).map(({ targetId }) => targetId));
    refuse(
      'is missing child workflow(s)',
      [...called].filter((id) => id !== root.id && !ids.has(id)),
    );
  }
  // Holds what can be reached from the root, so children that only call each other count as
  // unused.
  const used = new Set(inCallOrder(bundled, label));
  refuse(
    'contains unused child workflow(s)',
    workflows.filter((workflow) => !used.has(workflow)).map(({ id }) => id),
  );
}

/** The workflows of a bundle, each after those that it calls: the root comes last. */
export function inCallOrder(
  { workflow: root, workflows }: BundledWorkflows,
  label: BundleLabel = 'workflow bundle',
): WorkflowDefinition[] {
  const bundled = new Map(workflows.map((workflow) => [workflow.id, workflow]));
  const ordered = new Set<WorkflowDefinition>();
  visit(root, [root.id]);
  return [...ordered];

  function visit(caller: WorkflowDefinition, path: readonly string[]): void {
    for (const { targetId: id, version } of calls(caller)) {
      // The path holds just the callers above this one. Two callers may share a child, but A
      // calling B calling A fails as "A -> B -> A".
      if (path.includes(id)) {
        const cycle = [...path, id].join(' -> ');
        throw new Error(`The ${label} contains a sub-workflow cycle: ${cycle}.`);
      }
      const called = bundled.get(id);
      if (!called) continue;
      const { workflowVersion } = called;
      // Compared at every call, even if the child has been visited, so a second caller that pins
      // another version fails too.
      if (workflowVersion !== version) {
        throw new Error(
          `The ${label} pins ${id} at ${version}, but bundles version ${workflowVersion}.`,
        );
      }
      if (!ordered.has(called)) visit(called, [...path, id]);
    }
    // Added only after all its calls: if the root calls A and B, and A calls B, the order is B, A,
    // root. Installing relies on this to know the new ids of children before their callers are
    // rewritten.
    ordered.add(caller);
  }
}

/**
 * Leaves out calls that name no target, as there is nothing to look up for them.
 */
const calls = (workflow: WorkflowDefinition) =>
  subWorkflowCalls(workflow).filter(({ targetId }) => targetId);
