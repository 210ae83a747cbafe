import type { AppDefinition } from '#shared/records/app';
import { isRecord, parseJson } from '#shared/workflow/json-value';

import { appFormRepo } from '../../database/repos/app-form-repo';
import { appTemplateRepo } from '../../database/repos/app-template-repo';
import { workflowRepo } from '../../database/repos/workflow-repo';

type Part = 'workflow' | 'form' | 'template';
type Links = Partial<Pick<AppDefinition, 'workflowId' | 'formId' | 'templateId'>>;

/** What of an app cannot be used now. */
export interface UnusablePart {
  readonly part: Part;
  readonly fault: 'missing' | 'disabled';
}

/** The records that an app relies on and that are gone or out of service, the workflow first. */
export function unusableParts({ workflowId, formId, templateId }: Links): UnusablePart[] {
  const form = formId ? appFormRepo.get(formId) : undefined;
  const template = templateId ? appTemplateRepo.get(templateId) : undefined;
  const parts: [Part, { readonly enabled: boolean } | null | undefined][] = [
    ['workflow', workflowState(workflowId ?? '')],
    ['form', form],
    ['template', template],
  ];
  return parts.flatMap(([part, record]) => {
    if (record === undefined || record?.enabled) return [];
    return [{ part, fault: record ? 'disabled' : 'missing' } as const];
  });
}

/** A definition that cannot be read counts as enabled: its run tells what is wrong with it. */
function workflowState(id: string): { readonly enabled: boolean } | null {
  const stored = workflowRepo.get(id);
  if (!stored) return null;
  const definition = parseJson(stored.jsonContent);
  return { enabled: !isRecord(definition) || definition.enabled !== false };
}

/** Fails with what to do when the app could not run now. */
export function validateAppRunnable(app: Links): void {
  const [first] = unusableParts(app);
  if (!first) return;
  const { part, fault } = first;
  const advice =
    fault === 'missing'
      ? `Edit the app and choose a valid ${part}.`
      : `Enable the ${part} or choose another one.`;
  throw new Error(`This app references a ${fault} ${part}. ${advice}`);
}
