/*
 * Describes the step that calls a web service, either by a plain address or through a configured
 * integration. The value of 'sourceMode' decides which inputs the validator asks for, and the
 * defaults choose that mode from the presence of an integration id. Corrections bring the method
 * and path parameters into the shape the rest expects.
 */
import { fault, isUnset, option, rules } from '#shared/steps/input-rules';
import { keyed } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import type { WorkflowStep } from '#shared/workflow/definition';
import { stringInput } from '#shared/workflow/step-inputs';

/** Compared with its letter case, as the step compares it when it runs. */
const usesIntegration = (step: WorkflowStep) => stringInput(step, 'sourceMode') === 'integration';

/**
 * Letter case matters differently in two places: the option rule accepts 'Integration', but
 * usesIntegration does not match it, so such a step is checked as a manual request and needs a
 * url. The result key comes from 'responseKey', with 'httpResponse' given beside it as the fixed
 * name.
 */
export const facts: StepFacts = {
  contract: {
    type: 'HTTP_REQUEST',
    title: 'HTTP Request',
    category: 'integration',
    description: 'Performs an HTTP API request (GET, POST, etc.).',
    inputs: {
      method: 'GET',
      url: 'https://api.example.com/items',
      responseKey: 'httpResponse',
      selfHealing: 'false',
    },
    requiredInputs: ['method', 'url'],
    outputs: [
      {
        key: 'httpResponse',
        type: 'object',
        description: 'HTTP response body, status, and headers',
      },
    ],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  capability: 'make network requests',
  draftName: 'HTTP Request',
  spellings: ['HTTP', 'HTTPREQUEST', 'APIREQUEST', 'RESTCALL'],
  resultKeys: keyed((step) => step.inputs.responseKey, 'httpResponse'),
  validate: rules(
    'HTTP',
    fault((step) => {
      // Whatever is not exactly 'integration' takes this branch, including a missing mode.
      if (!usesIntegration(step)) {
        // Returning here keeps the demand for ids away from manual requests.
        return stringInput(step, 'url') ? undefined : 'requires an input.url value.';
      }
      // Either id is enough. The endpoint is checked by a separate rule, so an integration step
      // with no ids and no endpoint gets both messages at once.
      return stringInput(step, 'integrationId') || stringInput(step, 'connectorId')
        ? undefined
        : 'requires an integration or a connector id.';
    }),
    fault((step) =>
      usesIntegration(step) && !stringInput(step, 'endpointId')
        ? 'requires an integration endpoint.'
        : undefined,
    ),
    option('sourceMode', 'manual', 'integration'),
    option('method', 'get', 'post', 'put', 'patch', 'delete', 'head', 'options'),
    option('bodyFormat', 'json', 'form', 'text'),
    option('selfHealing', 'true', 'false'),
  ),
  minimumSeconds: 60,
  // An integration id of null, undefined or '' counts as unset and gives 'manual'; any other value
  // gives 'integration'.
  defaultInputs: ({ integrationId }) => ({
    sourceMode: isUnset(integrationId) ? 'manual' : 'integration',
    responseKey: 'httpResponse',
    selfHealing: 'false',
  }),
  // Text is only raised to upper case, so 'post' becomes 'POST' but an unknown word stays for the
  // validator to report. A method that is not text becomes 'GET', and path parameters that are not
  // an array are replaced by an empty one.
  correctInputs: ({ method, pathParams }) => ({
    method: typeof method === 'string' ? method.toUpperCase() : 'GET',
    pathParams: Array.isArray(pathParams) ? pathParams : [],
  }),
  forModels: {
    does: 'call an API',
    inputs: {
      method: 'GET|POST|PUT|PATCH|DELETE',
      url: 'https://api.example.com/items',
      headers: [{ key: 'Authorization', value: 'Bearer {{ secrets.apiKey }}' }],
      params: [{ key: 'q', value: '{{ input.message }}' }],
      body: '',
      responseKey: 'httpResponse',
      failOnNon2xx: 'true',
      retryOn429: '1',
    },
    briefInputs: { method: 'GET', url: 'https://api.example.com/items' },
  },
  editor: {
    group: 'integrations',
    description: 'Asks a web service for data, or sends some to it.',
    icon: 'globe',
    alsoFoundAs:
      'web page, website, internet, api, rest, post, get, download, url, webhook, weather',
    ownForm: 'settings and result key',
    // A request that only reads is sent again, and any other is not.
    retryCount: null,
    startInputs: {
      sourceMode: 'manual',
      method: 'GET',
      url: '',
      pathParams: [],
      params: [],
      headers: [],
      body: '',
    },
    completesInputs: true,
    furtherReads: {
      'input.params': 'Use request values from the trigger or app form',
      results: 'Use outputs from earlier workflow steps',
    },
  },
};
