/*
 * Turns a parsed manifest of unchecked shape into a flat, read-only summary. summarizeManifest
 * reads the nested parts through recordOf and listOf and maps advisories and operations with one
 * helper each. Text goes through textOf, so a value is trimmed before a fallback is chosen.
 * Nothing is refused here, so an unfinished draft can be summarized as well.
 */
import { methodPermission } from '#shared/connectors/endpoint-tools';
import type { ToolPermission } from '#shared/connectors/tool-permission';
import { type JsonRecord, plainText, recordOf } from '#shared/workflow/json-value';

import { listOf, methodOf } from './manifest-text';

/** What a manifest says, whether or not it would be certified. */
export interface ManifestSummary {
  readonly name: string;
  readonly version: string;
  readonly publisher: string;
  readonly description: string;
  readonly baseUrl: string;
  readonly authType: string;
  readonly oauthScopeCount: number;
  readonly hosts: readonly string[];
  readonly lifecycleStatus: string;
  readonly lifecycleMessage: string;
  readonly advisories: readonly AdvisorySummary[];
  readonly actions: readonly ActionSummary[];
}

export interface AdvisorySummary {
  readonly id: string;
  readonly severity: string;
  readonly summary: string;
  readonly affectedVersions: string;
  readonly fixedVersion: string;
}

export interface ActionSummary {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly method: string;
  readonly path: string;
  readonly permission: ToolPermission;
}

/**
 * Fallbacks use || and not ??, because textOf returns a string: a name of only spaces trims to ''
 * and must still become 'Untitled connector'. A list that is not an array counts as empty, so
 * oauthScopeCount is then 0.
 */
export function summarizeManifest(manifest: JsonRecord): ManifestSummary {
  const auth = recordOf(manifest['auth']);
  const lifecycle = recordOf(manifest['lifecycle']);
  return {
    name: textOf(manifest['name']) || 'Untitled connector',
    version: textOf(manifest['version']),
    publisher: textOf(recordOf(manifest['publisher'])['name']),
    description: textOf(manifest['description']),
    baseUrl: textOf(manifest['baseUrl']),
    authType: textOf(auth['type']) || 'none',
    oauthScopeCount: listOf(recordOf(auth['oauth2'])['scopes']).length,
    hosts: listOf(recordOf(manifest['permissions'])['hosts']).map(textOf),
    lifecycleStatus: textOf(lifecycle['status']) || 'active',
    lifecycleMessage: textOf(lifecycle['message']),
    advisories: listOf(manifest['advisories']).map(summarizeAdvisory),
    actions: listOf(manifest['operations']).map(summarizeAction),
  };
}

function summarizeAdvisory(entry: unknown): AdvisorySummary {
  const advisory = recordOf(entry);
  return {
    id: textOf(advisory['id']),
    severity: textOf(advisory['severity']) || 'moderate',
    summary: textOf(advisory['summary']),
    affectedVersions: listOf(advisory['affectedVersions']).map(textOf).join(', '),
    fixedVersion: textOf(advisory['fixedVersion']),
  };
}

function summarizeAction(entry: unknown): ActionSummary {
  const operation = recordOf(entry);
  const id = textOf(operation['id']);
  // methodOf upper-cases and falls back to GET, so "post" is shown as POST and the permission is
  // derived from that same normalized method.
  const method = methodOf(operation);
  return {
    id,
    name: textOf(operation['name']) || id || 'Unnamed action',
    description: textOf(operation['description']),
    method,
    path: textOf(operation['path']),
    permission: methodPermission(method),
  };
}

/**
 * Declared last, yet usable above, since the functions run only after the module has been
 * evaluated.
 */
const textOf = (value: unknown) => plainText(value).trim();
