import type { GeneratedAppBundle } from '#shared/apps/generated-app';
import { renameFormKeys } from '#shared/forms/drafts/rename-keys';
import { oneOf } from '#shared/one-of';
import type { AppDefinition } from '#shared/records/app';
import { repairWorkflowDeterministically } from '#shared/workflow/drafting/repair-workflow';
import { type JsonRecord, plainText, recordOf } from '#shared/workflow/json-value';
import { allSteps } from '#shared/workflow/step-tree';

import {
  normalizeGeneratedWorkflow,
  unwrapWorkflow,
} from '../../workflows/drafting/normalize-workflow';
import { nameDatabasesById } from '../../workflows/drafting/surroundings';
import { readForm } from './read-form';

export const PREVIEW_MODES = ['default', 'none', 'result'] as const;
export const PREVIEW_FORMATS = ['auto', 'html', 'markdown', 'text', 'json'] as const;

const textOf = (...values: readonly unknown[]): string =>
  plainText(values.find((value) => value != null)).trim();

/**
 * The new app in what a model answered. Its form can be stored; its workflow is mended as far as there
 * is one right way, and may still have faults.
 */
export function readAppBundle(answer: unknown, prompt: string): GeneratedAppBundle {
  const given = recordOf(answer);
  const { name, description, previewMode, previewFormat } = recordOf(given.app);
  const drafted = readForm({ form: { name, ...recordOf(given.form) } });
  const written = recordOf(unwrapWorkflow(given.workflow));
  const steps = renameFormKeys(written.steps, drafted);
  const workflow = normalizeGeneratedWorkflow({ ...written, steps }, prompt);
  for (const step of allSteps(workflow.steps)) step.inputs = withWholePrompt(step.inputs);
  nameDatabasesById(workflow.steps);
  return {
    app: {
      name: textOf(name) || 'Generated App',
      description: textOf(description),
      previewMode: oneOf(previewMode, PREVIEW_MODES, 'result'),
      previewFormat: oneOf(previewFormat, PREVIEW_FORMATS, 'auto'),
    },
    form: drafted.form,
    workflow: repairWorkflowDeterministically(workflow).repaired,
  };
}

/** Steps have one prompt. Models know a second one that comes before it. */
function withWholePrompt({ systemPrompt, ...inputs }: JsonRecord): JsonRecord {
  const prompt = [systemPrompt, inputs.prompt].map(plainText).filter(Boolean).join('\n\n');
  return systemPrompt ? { ...inputs, prompt } : inputs;
}

/** An app as an editor holds it. One that is not stored yet has no id. */
export type AppInEditor = Partial<AppDefinition>;

/** The app with what a model changed of its settings. Its fields and its template stay. */
export function readAppSettings(answer: unknown, current: AppInEditor) {
  const given = recordOf(answer);
  const { name, description, workflowId, formId, templateId, enabled, previewMode, previewFormat } =
    recordOf(given.name ? given : (given.app ?? given));
  // Who is held to a shape writes an empty text where there is nothing to say.
  const link = (written: unknown, before: string | null | undefined): string | null =>
    written === null ? null : textOf(written) || (before ?? null);
  return {
    ...current,
    name: textOf(name, current.name) || (current.name ?? ''),
    description: textOf(description, current.description),
    workflowId: textOf(workflowId) || (current.workflowId ?? ''),
    formId: link(formId, current.formId),
    templateId: link(templateId, current.templateId),
    enabled: typeof enabled === 'boolean' ? enabled : (current.enabled ?? true),
    formFields: current.formFields ?? [],
    template: current.template ?? { format: 'markdown' as const, content: '' },
    previewMode: oneOf(previewMode ?? current.previewMode, PREVIEW_MODES, 'default'),
    previewFormat: oneOf(previewFormat ?? current.previewFormat, PREVIEW_FORMATS, 'auto'),
    updatedAt: new Date().toISOString(),
  };
}
