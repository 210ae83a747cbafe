/*
 * Assembles the workbench app and its workflow of two steps. The first step switches on
 * input.params.action: each entry of PETSTORE_ACTIONS has a branch that calls the connector, and
 * the else branch writes an answer with status 400 itself. All branches store their answer under
 * petstoreResponse, with status, ok and body, so the second step can render one template without
 * knowing which branch ran. Branches, connector calls and the request line of the report all come
 * from PETSTORE_ACTIONS, so an entry added there reaches them together.
 */
import type { WorkflowStep } from '#shared/workflow/definition';

import { ONLY_FAILURES, step, wf, type WrittenWorkflow } from '../../../workflows/workflow-builder';
import type { BuiltInApp } from '../../built-in-app';
import { PETSTORE_WORKBENCH } from '../../built-in-ids';
import { PETSTORE_ACTIONS, type PetstoreAction } from './petstore-actions';
import { petstoreFields, petstoreLayout } from './petstore-form';

/** Proves that an imported API works: one call, with what was asked and what came back. */
export const petstoreWorkbenchApp = (): BuiltInApp => ({
  id: PETSTORE_WORKBENCH.id,
  formId: PETSTORE_WORKBENCH.formId,
  name: 'Swagger Petstore API Workbench',
  description:
    'Run and inspect every operation in the imported Swagger Petstore connector from one guided form.',
  category: 'Developer Tools',
  previewMode: 'result',
  previewFormat: 'markdown',
  fields: petstoreFields(),
  layout: petstoreLayout(),
  workflow: petstoreWorkbenchWorkflow(),
});

/**
 * Neither the steps nor the workflow ask for retries, as repeating a call that creates something
 * could create it twice. The contract names only the two inputs that each run needs; which of the
 * others are needed depends on the action. Its outputs are the outputKey values of the steps, so
 * rename them together. Call this only once the module has loaded: unsupportedAction and
 * resultTemplate are constants further down, not hoisted functions.
 */
export const petstoreWorkbenchWorkflow = (): WrittenWorkflow =>
  wf(
    PETSTORE_WORKBENCH.workflowId,
    'Swagger Petstore API Workbench',
    'Routes a guided app request to any official Swagger Petstore operation and publishes the HTTP result as Markdown.',
    [
      step(
        'petstore-route',
        1,
        'Route selected Petstore action',
        'SWITCH',
        {},
        {
          description: 'Run exactly one connector capability.',
          retryCount: 0,
          timeoutSeconds: 60,
          branches: [
            ...PETSTORE_ACTIONS.map((action, index) => ({
              id: `petstore-branch-${action.operationId}`,
              label: action.label,
              kind: 'when' as const,
              condition: {
                match: 'all' as const,
                rules: [
                  {
                    variable: 'input.params.action',
                    operator: 'equals' as const,
                    value: action.operationId,
                  },
                ],
              },
              steps: [capabilityStep(action, index + 1)],
            })),
            {
              id: 'petstore-branch-unsupported',
              label: 'Unsupported action',
              kind: 'else',
              steps: [unsupportedAction()],
            },
          ],
        },
      ),
      step(
        'petstore-render-result',
        2,
        'Render Markdown result',
        'TEMPLATE_RENDER',
        {
          format: 'markdown',
          outputKey: 'renderedTemplate',
          outputPath: 'petstore-api-result.md',
          template: resultTemplate(),
        },
        {
          description:
            'Publish a consistent, readable result for successful and non-2xx responses.',
          retryCount: 0,
          timeoutSeconds: 15,
        },
      ),
    ],
    {
      category: 'Testing',
      maxRetries: 0,
      timeoutMinutes: 30,
      notifications: ONLY_FAILURES,
      contract: {
        inputs: [
          {
            key: 'params.action',
            type: 'string',
            required: true,
            description: 'Petstore operationId selected in the app.',
          },
          {
            key: 'params.connectorReference',
            type: 'string',
            required: true,
            description: 'Imported connector id or unique display name.',
          },
        ],
        outputs: [
          {
            key: 'petstoreResponse',
            type: 'object',
            required: true,
            description: 'Structured HTTP status, success flag, and response body.',
          },
          {
            key: 'renderedTemplate',
            type: 'string',
            required: true,
            description: 'Markdown result displayed by the App and Assistant.',
          },
        ],
      },
    },
  );

/**
 * Turns one action into the single step of its branch. The operationId is also the name of the
 * tool in the imported connector, so it has to match that name exactly.
 */
function capabilityStep(action: PetstoreAction, order: number): WorkflowStep {
  const { operationId, label, method } = action;
  // Each pair of API name and form key becomes a pair of API name and placeholder, which
  // Object.fromEntries joins into the arguments below. For the key petId the value is {{
  // input.params.petId }}; for petStatus it is a list with one such placeholder.
  const args = Object.entries(action.arguments).map(([name, key]) => {
    // Only the key is filled in while the workflow is being built. The double braces stay in the
    // text, and the value of the form takes their place when the workflow runs.
    const value = `{{ input.params.${key} }}`;
    // The API takes several statuses, and the form asks for one.
    return [name, key === 'petStatus' ? [value] : value];
  });
  // An HTTP error is not to end the run, because the next step reports responses other than 2xx as
  // well. Only actions with the method DELETE get confirmDestructive; for the others the spread of
  // false adds nothing, so the key is absent and not 'false'. Both settings are written as texts,
  // not as booleans.
  return step(
    `petstore-call-${operationId}`,
    order,
    label,
    'MCP_TOOL',
    {
      connectorId: '{{ input.params.connectorReference }}',
      toolName: operationId,
      arguments: Object.fromEntries(args),
      outputKey: 'petstoreResponse',
      failOnHttpError: 'false',
      ...(method === 'DELETE' && { confirmDestructive: 'true' }),
    },
    {
      description: `Run ${operationId} through the selected imported Petstore connector.`,
      retryCount: 0,
      timeoutSeconds: 30,
    },
  );
}

/**
 * Mirrors the parts of a real response that the template reads: status, ok and body. The text is
 * put together while the workflow is being built, so the placeholder in the message is still open
 * and names the action of the run. The order follows those of the action steps: with 20 actions it
 * is 21.
 */
const unsupportedAction = () =>
  step(
    'petstore-unsupported-action',
    PETSTORE_ACTIONS.length + 1,
    'Report unsupported action',
    'VARIABLE_SET',
    {
      key: 'petstoreResponse',
      value: JSON.stringify({
        status: 400,
        ok: false,
        body: { message: 'Unsupported Petstore action: {{ input.params.action }}' },
      }),
    },
    {
      description: 'Return a safe structured result for malformed or legacy app input.',
      retryCount: 0,
      timeoutSeconds: 15,
    },
  );

/** The answer may be no JSON: `toJSON` shows that too. */
const resultTemplate = () => `# Swagger Petstore result

- **Operation:** \`{{ input.params.action }}\`${PETSTORE_ACTIONS.map(requestLine).join('')}
- **HTTP status:** \`{{ results.petstoreResponse.status }}\`
- **Request succeeded:** \`{{ results.petstoreResponse.ok }}\`
- **Connector:** {{ input.params.connectorReference }}

## Response body

\`\`\`json
{{ toJSON results.petstoreResponse.body }}
\`\`\`

---

_Executed by the seeded Orvane Petstore API Workbench._
`;

/** What was asked, in the line of the operation. */
const requestLine = ({ operationId, method, path }: PetstoreAction) =>
  `{{#if (eq input.params.action "${operationId}")}} (\`${method} ${path.replace(/\{(\w+)\}/g, '{{ input.params.$1 }}')}\`){{/if}}`;
