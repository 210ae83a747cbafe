/*
 * Gathers one workflow and what it depends on into a package, and boils that down to a fingerprint
 * which stands for this exact state. The path leads from the root workflow to its bundle of
 * workflows and templates, then to the apps and forms around them and to the APIs whose ids they
 * mention. Each item becomes an artifact with its own hash, and the fingerprint is the hash of
 * that list. A missing or disabled API does not throw here: it becomes a blocker, which the caller
 * has to check.
 */
import type { AppDefinition, AppFormDefinition } from '#shared/records/app';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import type { PromotionArtifact } from '#shared/workflow/promotion/release';
import { secretNamesIn } from '#shared/workflow/secret-names';
import { stableJson } from '#shared/workflow/stable-json';

import { sha256 } from '../../core/crypto';
import { apiIntegrationRepo } from '../../database/repos/api-integration-repo';
import { appFormRepo } from '../../database/repos/app-form-repo';
import { appRepo } from '../../database/repos/app-repo';
import { requireWorkflow } from '../../records/read-workflow';
import { idsUnder } from '../../records/workflow-references';
import { type PortableIntegration, toPortableIntegration } from './portable-integration';
import { buildWorkflowBundle, type WorkflowBundle } from './workflow-bundle';

/** Everything that a release of a workflow consists of. It holds no credential. */
export interface PromotionPackage {
  readonly workflowBundle: WorkflowBundle;
  /** Those that run one of the workflows. */
  readonly apps: readonly AppDefinition[];
  readonly forms: readonly AppFormDefinition[];
  readonly integrations: readonly PortableIntegration[];
  /** Names of the credentials that it needs. */
  readonly secretReferences: readonly string[];
}

export interface PackedWorkflow {
  readonly workflow: WorkflowDefinition;
  readonly package: PromotionPackage;
  readonly artifacts: readonly PromotionArtifact[];
  readonly fingerprint: string;
  /** Sentences about what keeps the package from being promoted. */
  readonly blockers: readonly string[];
}

/** The workflow as it is stored now, with all that belongs to it. */
export function buildPackage(workflowId: string): PackedWorkflow {
  const workflow = requireWorkflow(workflowId);
  const workflowBundle = buildWorkflowBundle(workflow);
  const workflows = [workflow, ...workflowBundle.workflows];

  // Workflows of the bundle count as well, so an app that runs only a child of the root is packed
  // too.
  const workflowIds = new Set(workflows.map(({ id }) => id));
  const apps = appRepo.list().filter((app) => workflowIds.has(app.workflowId));
  // Apps without a form drop out through the empty array, and the set packs a form shared by two
  // apps once.
  const formIds = new Set(apps.flatMap(({ formId }) => formId ?? []));
  const forms = [...formIds].flatMap((id) => appFormRepo.get(id) ?? []);

  // Sorted, because the order of the artifacts enters the fingerprint. Ids without a stored API
  // fall out of the next list and come back below as a blocker.
  const integrationIds = [...idsUnder('integrationId', workflows)].sort();
  const stored = integrationIds.flatMap((id) => apiIntegrationRepo.get(id) ?? []);
  const integrations = stored.map(toPortableIntegration);

  const artifacts: PromotionArtifact[] = [
    ...workflows.map((each) => toArtifact('workflow', each, each.workflowVersion)),
    ...workflowBundle.templates.map((each) => toArtifact('template', each)),
    ...apps.map((each) => toArtifact('app', each)),
    ...forms.map((each) => toArtifact('form', each)),
    ...integrations.map((each) => toArtifact('integration', each)),
  ];
  // An API adds one entry for itself, however many of its values are secret. Sorting comes last,
  // so that names from both sources share one order.
  const secretReferences = [
    ...secretNamesIn(workflows),
    ...integrations
      .filter(({ credentialRequired }) => credentialRequired)
      .map(({ id }) => `integration:${id}:credential`),
  ].sort();
  return {
    workflow,
    package: { workflowBundle, apps, forms, integrations, secretReferences },
    artifacts,
    fingerprint: stableHash(artifacts),
    blockers: [
      ...(workflow.enabled ? [] : ['The root workflow is disabled.']),
      ...dependencyBlocker(
        'Missing',
        integrationIds.filter((id) => !stored.some((each) => each.id === id)),
      ),
      ...dependencyBlocker(
        'Disabled',
        stored.filter(({ enabled }) => !enabled).map(({ name }) => name),
      ),
    ],
  };
}

/** The same for equal values, on every computer. */
export const stableHash = (value: unknown): string => sha256(stableJson(value));

/**
 * The hash covers the whole content, not just id and name. An API arrives here in its portable
 * form, so the value of its credential stays out of the hash.
 */
const toArtifact = (
  kind: PromotionArtifact['kind'],
  content: { readonly id: string; readonly name: string },
  version?: string,
): PromotionArtifact => ({
  kind,
  id: content.id,
  name: content.name,
  ...(version && { version }),
  hash: stableHash(content),
});

const dependencyBlocker = (fault: string, names: readonly string[]): string[] =>
  names.length > 0 ? [`${fault} integration dependencies: ${names.join(', ')}.`] : [];
