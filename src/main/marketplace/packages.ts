import { LOGINS } from '#shared/redaction/logins';
import { withoutKeysIn, withoutTypedKeys } from '#shared/redaction/typed-keys';
import { isRecord } from '#shared/workflow/json-value';

import { appService } from '../apps/app-service';
import { writeAppBundle } from '../apps/bundles/app-bundle';
import { getWorkflow } from '../records/read-workflow';
import { buildWorkflowBundle } from '../workflows/promotion/workflow-bundle';

// What everybody gets of an app or a workflow: it, and all that it needs to run.

export function appPackage(id: string): unknown {
  const app = appService.get(id);
  if (!app) throw new Error('App not found.');
  return withoutSecrets(writeAppBundle(app));
}

export function workflowPackage(id: string): unknown {
  const workflow = getWorkflow(id);
  if (!workflow) throw new Error('Workflow not found.');
  return withoutSecrets(JSON.stringify(buildWorkflowBundle(workflow)));
}

/** Whoever installs it enters keys and logins of their own. */
const withoutSecrets = (bundle: string): unknown =>
  JSON.parse(bundle.replace(LOGINS, ''), (name, value: unknown) => {
    // Of steps, of the workflow itself, and of the fields of a form.
    if (/^(inputs|variables|httpAction|source)$/.test(name) && isRecord(value)) {
      return withoutKeysIn(value);
    }
    const isRequest = /^(headers|params|pathParams)$/.test(name) && isPairs(value);
    return isRequest ? withoutTypedKeys(value) : value;
  });

const isPairs = (value: unknown): value is { readonly key: string; readonly value: string }[] =>
  Array.isArray(value) &&
  value.every(
    (pair) => isRecord(pair) && typeof pair.key === 'string' && typeof pair.value === 'string',
  );
