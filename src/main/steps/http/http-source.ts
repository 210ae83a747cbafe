/*
 * Works out what an HTTP step should send. A manual step passes through with its inputs unchanged,
 * while a step on an imported API has them completed from the integration and the chosen endpoint.
 * The step's own values are merged last and therefore win over the imported ones. Next to the
 * inputs, the result carries what belongs to the connector: its address, credential, pagination
 * and, for OAuth, a way to renew the sign-in. Settings that cannot work end in errors that are not
 * retried.
 */
import { NonRetryableError } from '#shared/errors';
import type { ApiEndpoint, ApiParameter } from '#shared/records/api-endpoint';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { JsonRecord } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import type { StoredApiIntegration } from '../../database/repos/api-integration-repo';
import { joinUrl } from '../../http/connector-address';
import type { RequestCredential } from '../../http/credentials';
import { connectorCredential } from '../../integrations/connector-credential';
import { apiIntegrationService } from '../../integrations/api-integration-service';
import { assertApiIntegrationUsable } from '../../integrations/assert-api-integration-usable';
import { managedOAuthService } from '../../integrations/managed-oauth-service';
import { connectorProvenanceService } from '../../integrations/connector-provenance-service';
import { entriesFromPairs } from '../../step-kit/input-values';
import { StepInputs } from '../../step-kit/step-inputs';
import { applyPathParams } from './path-variables';

/** Where the description of a request comes from. */
export interface HttpSource {
  /** In the form of the step's own inputs, templates and all. */
  readonly inputs: JsonRecord;
  /** Of a connector, whose address the request must not leave. */
  readonly connector?: {
    readonly baseUrl: string;
    /**
     * Empty when the step brings its own sign-in.
     */
    readonly credential: RequestCredential;
    readonly pagination: ApiEndpoint['pagination'];
    /** Gets another token after a refusal; false where there is none to be had. */
    readonly renewSignIn?: () => Promise<boolean>;
  };
}

/**
 * Placed after the integration's headers and before those of the endpoint and the step, so either
 * of the latter can replace it under the same key.
 */
const FORM_HEADER = [{ key: 'Content-Type', value: 'application/x-www-form-urlencoded' }];

/** A description names all that may be sent. What it gives no value is left out. */
const withValues = (parameters: readonly ApiParameter[] = []) =>
  parameters.filter(({ value, valueType }) => value !== '' || !valueType);

/** The step's inputs, completed by the endpoint of an imported API when it names one. */
export async function resolveHttpInputs(
  step: WorkflowStep,
  context: StepContext,
): Promise<HttpSource> {
  const inputs = new StepInputs(step.inputs, context);
  if (inputs.written('sourceMode') !== 'integration') return { inputs: step.inputs };

  const integration = findIntegration(inputs);
  const { baseUrl, headers, allowInsecureTls } = integration;
  const authType = inputs.text('authType').toLowerCase();
  // Checked before the endpoint is looked up and before a credential is fetched.
  assertApiIntegrationUsable(integration, { type: authType });
  const endpoint = findEndpoint(integration, inputs);
  // A function, so that path variables are filled in only when the address is really built from
  // them. With a `urlOverride` it is not called, and a missing variable does not fail the step.
  const path = () => applyPathParams(endpoint.path, inputs.pairs('pathParams'), context);
  // An empty type and `inherit` both mean the connector's credential. Any other type is the step's
  // own choice.
  const bringsOwn = authType !== '' && authType !== 'inherit';
  // The step's inputs are spread first, and the fields below then replace theirs. Method and
  // address come from the overrides if those are written, otherwise from the endpoint. A body of
  // the step goes before the endpoint's template.
  return {
    inputs: {
      ...step.inputs,
      method: inputs.written('methodOverride') || endpoint.method,
      url: inputs.written('urlOverride') || joinUrl(baseUrl, path()),
      params: merged(withValues(endpoint.params), step.inputs.params),
      headers: merged(
        headers,
        endpoint.bodyFormat === 'form' ? FORM_HEADER : undefined,
        withValues(endpoint.headers),
        step.inputs.headers,
      ),
      body: step.inputs.body || endpoint.bodyTemplate || '',
      allowInsecureTls,
    },
    connector: {
      baseUrl,
      credential: bringsOwn ? {} : await connectorCredential(integration),
      pagination: endpoint.pagination,
      ...(integration.authType === 'oauth2' &&
        !bringsOwn && {
          // Offered only where the connector's own OAuth sign-in is used. Renewing that token
          // would not help a step that sends a credential of its own.
          renewSignIn: () => managedOAuthService.renewAccessToken(integration.id),
        }),
    },
  };
}

function findIntegration(inputs: StepInputs): StoredApiIntegration {
  const connectorId = inputs.written('connectorId');
  // An integration that is named directly goes before a connector. The connector is only a detour
  // to the id of the integration installed from it.
  let id: string | undefined = inputs.written('integrationId');
  if (!id && connectorId) {
    id = connectorProvenanceService.installedIntegrationId(connectorId);
    if (!id) {
      throw new NonRetryableError(
        `This step needs the "${connectorId}" connector, which is not installed. Install it from Connectors, then run again.`,
      );
    }
  }
  if (!id) throw new NonRetryableError('HTTP integration is required.');
  // Checked here, before the integration is fetched, so an empty choice gets a clearer message
  // than the failed search in `findEndpoint`.
  if (!inputs.written('endpointId'))
    throw new NonRetryableError('HTTP integration endpoint is required.');
  const integration = apiIntegrationService.get(id);
  // An integration that is missing and one that is switched off end in the same error.
  if (integration?.enabled) return integration;
  throw new NonRetryableError(
    `HTTP integration "${id}" is not available or is disabled. Turn it on under Connectors, or choose another integration for this step.`,
  );
}

function findEndpoint({ endpoints }: StoredApiIntegration, inputs: StepInputs): ApiEndpoint {
  const endpointId = inputs.written('endpointId');
  // The id has to match exactly. An endpoint that is gone from the integration fails the step
  // instead of falling back to another one.
  const endpoint = endpoints.find(({ id }) => id === endpointId);
  if (endpoint) return endpoint;
  throw new NonRetryableError(`HTTP integration endpoint "${endpointId}" was not found.`);
}

/** Each key at its first place with its last value. */
function merged(...lists: readonly unknown[]) {
  // A Map keeps the position of a key when its value is set again: `a=1, b=2` followed by `a=3`
  // gives `a=3, b=2`. That is why the order of the lists decides who wins.
  const values = new Map(lists.flatMap(entriesFromPairs));
  return Array.from(values, ([key, value]) => ({ key, value }));
}
