/*
 * Resolves which integration and endpoint the inputs of a step point to, and rewrites those inputs
 * when another is chosen. The functions hold no state; the two that choose alter the object they
 * are given, so it has to be a draft or a copy. Both write the ids first and take the endpoint's
 * defaults last, because the defaults are looked up through the ids.
 */
import { pathParametersOf } from '#shared/connectors/path-parameters';
import type { ApiEndpoint } from '#shared/records/api-endpoint';
import type { ApiIntegration } from '#shared/records/integration';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';

import { referenceTo } from '../../variables/variable-group';
import { pairsOf } from './pairs';

/** The imported APIs that a step can call. */
export interface KnownIntegrations {
  readonly integrations: readonly ApiIntegration[];
  /** The integration that each installed connector became. */
  readonly byConnector: ReadonlyMap<string, string>;
}

export interface ChosenIntegration {
  readonly integration?: ApiIntegration;
  readonly endpoint?: ApiEndpoint;
  /** The connector that a portable step names, and whether it is installed here. */
  readonly connectorId: string;
  readonly isInstalled: boolean;
}

export const defaultPathValue = (name: string): string => referenceTo(`input.params.${name}`);

export function chosenIntegration(inputs: JsonRecord, known: KnownIntegrations): ChosenIntegration {
  const connectorId = plainText(inputs['connectorId']);
  const installedAs = known.byConnector.get(connectorId);
  const id = plainText(inputs['integrationId']) || installedAs;
  const integration = known.integrations.find((candidate) => candidate.id === id);
  const endpoint = integration?.endpoints.find(({ id: each }) => each === inputs['endpointId']);
  // A part that was not found is missing as a key instead of being present as undefined.
  return {
    ...(integration && { integration }),
    ...(endpoint && { endpoint }),
    connectorId,
    isInstalled: installedAs !== undefined,
  };
}

/** A step that is bound to a connector stays so, as long as the choice is what the connector became. */
export function chooseIntegration(inputs: JsonRecord, id: string, known: KnownIntegrations): void {
  const installedAs = known.byConnector.get(plainText(inputs['connectorId']));
  if (installedAs !== undefined && installedAs === id) {
    delete inputs['integrationId'];
  } else {
    // An installed connector other than the choice has to go, or the step would name two APIs. One
    // that is not installed stays, and the integration id decides.
    if (installedAs !== undefined) delete inputs['connectorId'];
    inputs['integrationId'] = id;
  }
  const endpoints = known.integrations.find((each) => each.id === id)?.endpoints ?? [];
  // An endpoint id that the new integration has as well is kept; otherwise its first endpoint is
  // taken, or an empty id if it has none.
  const isKept = endpoints.some((endpoint) => endpoint.id === inputs['endpointId']);
  if (!isKept) inputs['endpointId'] = endpoints[0]?.id ?? '';
  takeEndpointDefaults(inputs, known);
}

export function chooseEndpoint(inputs: JsonRecord, id: string, known: KnownIntegrations): void {
  inputs['endpointId'] = id;
  takeEndpointDefaults(inputs, known);
}

/** What the user wrote stays, but for the method. */
function takeEndpointDefaults(inputs: JsonRecord, known: KnownIntegrations): void {
  const { endpoint } = chosenIntegration(inputs, known);
  if (!endpoint) return;
  inputs['method'] = endpoint.method;
  // A template fills an empty body but does not replace a text, not even one that came from the
  // endpoint chosen before.
  if (!inputs['body'] && endpoint.bodyTemplate) inputs['body'] = endpoint.bodyTemplate;
  const pairs = pairsOf(inputs['pathParams']);
  const missing = pathParametersOf(endpoint.path).filter(
    (name) => !pairs.some(({ key }) => key === name),
  );
  // Leaving here keeps pathParams in the form it had, be it an object or absent, when there is
  // nothing to add.
  if (missing.length === 0) return;
  const added = missing.map((name) => ({ key: name, value: defaultPathValue(name) }));
  inputs['pathParams'] = [...pairs, ...added];
}
