/*
 * Turns one entry of the manifest's operations into form values, and a form back into manifest
 * text. Reading fills gaps with blanks, so a new action and a sparse entry both give a whole form.
 * Saving runs inside changeManifest: it settles the id and the method, checks the form, builds the
 * operation, puts it in the list and then syncs the permissions. Each check throws a sentence
 * meant for the user, and all of them run before the list is assigned.
 */
import {
  isCredentialHeader,
  leadsOutOfBase,
  refusedTokensOf,
} from '#shared/connectors/manifest/connector-manifest';
import { API_METHODS } from '#shared/records/api-endpoint';
import { plainText, recordOf } from '#shared/workflow/json-value';

import type { DraftPair } from '../../editor/connector-draft';
import {
  changeManifest,
  listOf,
  methodOf,
  slugOf,
  syncPermissions,
  withEntry,
} from './manifest-text';
import { type PaginationForm, buildPagination, paginationToForm } from './pagination';

/** One request that a connector can make. */
export interface ActionForm {
  /** Empty until it is saved for the first time. */
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly method: string;
  readonly path: string;
  readonly query: readonly DraftPair[];
  readonly headers: readonly DraftPair[];
  readonly bodyTemplate: string;
  /**
   * Null leaves pagination out of the saved action, even if the entry had it before.
   */
  readonly pagination: PaginationForm | null;
}

/**
 * Written in capitals and compared exactly: "get" would count as a method with a body. Saving puts
 * the method in capitals before it asks.
 */
const WITHOUT_BODY = new Set(['GET', 'HEAD', 'OPTIONS']);

export const methodAllowsBody = (method: string): boolean => !WITHOUT_BODY.has(method);
export const methodAllowsPagination = (method: string): boolean => method === 'GET';

/** Blank without an operation. */
export function actionToForm(entry: unknown): ActionForm {
  const operation = recordOf(entry);
  return {
    id: plainText(operation['id']),
    name: plainText(operation['name']),
    description: plainText(operation['description']),
    method: methodOf(operation),
    path: plainText(operation['path']) || '/',
    query: listOf(operation['query']).map(toPair),
    headers: listOf(operation['headers']).map(toPair),
    bodyTemplate: plainText(operation['bodyTemplate']),
    pagination: paginationToForm(operation['pagination']),
  };
}

/** With all that an import knows of it. */
function toPair(entry: unknown): DraftPair {
  const pair = recordOf(entry);
  // The spread comes first, so fields the form does not show, such as valueType and explode,
  // travel along and come back out through collectPairs.
  return { ...pair, key: plainText(pair['key']), value: plainText(pair['value']) };
}

/** Changes the action at `index`, or adds one. */
export const applyActionForm = (text: string, form: ActionForm, index: number | null): string =>
  changeManifest(text, (manifest) => {
    const operations = listOf(manifest['operations']);
    // The list may have shrunk since the form was opened. With one action, index 3 is refused here
    // instead of leaving a hole in the list.
    if (index !== null && !(index in operations)) throw new Error('That action no longer exists.');
    // The edited action is left out, so keeping its own id is no clash. A null index equals no
    // position, so a new action is compared with all of them.
    const others = operations.filter((_, position) => position !== index);
    const taken = new Set(others.map((other) => plainText(recordOf(other)['id'])));
    const id = form.id.trim() || freeActionId(form.name, taken);
    const method = form.method.toUpperCase();
    // The check compares ids and methods exactly, so it gets the settled values and not the ones
    // typed: "trace" is refused as "TRACE".
    checkActionForm({ ...form, id, method }, taken);

    const edited = index === null ? {} : recordOf(operations[index]);
    // Pagination is taken out here because a spread of null further down could not remove it.
    // Other fields that the form does not know stay in `before`.
    const { pagination: _, ...before } = edited;
    // A body the method cannot have is emptied before its tokens are checked, so a bad token in it
    // does not stop a change to GET.
    const bodyTemplate = methodAllowsBody(method) ? form.bodyTemplate.trim() : '';
    checkTokens(bodyTemplate, 'The request body');
    const operation = {
      ...before,
      id,
      name: form.name.trim(),
      description: form.description.trim(),
      method,
      path: form.path.trim(),
      query: collectPairs(form.query, 'query'),
      headers: collectPairs(form.headers, 'header'),
      bodyTemplate,
      ...(form.pagination && { pagination: buildPagination(form.pagination, method) }),
    };
    manifest['operations'] = withEntry(operations, index, operation);
    // Has to follow the new list: a POST action changed to GET also changes the permitted methods.
    syncPermissions(manifest);
  });

/**
 * Expects a trimmed id and a method in capitals. `taken` must not hold the action's own id. The
 * first fault found is thrown.
 */
export function checkActionForm(form: ActionForm, taken: ReadonlySet<string>): void {
  const path = form.path.trim();
  if (!form.name.trim()) {
    throw new Error('Give this action a name — it is what users will pick in a workflow.');
  }
  if (taken.has(form.id)) throw new Error(`Another action already uses the id "${form.id}".`);
  if (!path.startsWith('/')) {
    throw new Error('The address must start with "/" — it is added to the connector\'s base URL.');
  }
  // Refuses "/a/../b" and also "//other", which passes the check for a leading slash.
  if (leadsOutOfBase(path)) {
    throw new Error("The address may not step outside the connector's base URL.");
  }
  if (/[\r\n]/.test(path)) throw new Error('The address may not contain line breaks.');
  if (!API_METHODS.some((method) => method === form.method)) {
    throw new Error(`"${form.method}" is not a supported request type.`);
  }
  checkTokens(path, 'The address');
}

const PAIR_LABELS = { query: 'Query parameter', header: 'Header' } as const;

export function collectPairs(
  rows: readonly DraftPair[],
  kind: keyof typeof PAIR_LABELS,
): readonly DraftPair[] {
  const label = PAIR_LABELS[kind];
  const listed = new Set<string>();
  return rows.flatMap((row) => {
    const key = row.key.trim();
    const value = row.value.trim();
    // Wholly blank rows are dropped without a word. A value without a name is refused below, since
    // it would otherwise vanish.
    if (!key && !value) return [];
    const name = `${label} "${key}"`;
    if (!key) {
      throw new Error(`Give every ${label.toLowerCase()} a name, or remove the empty row.`);
    }
    if (key.length > 100) throw new Error(`${label} names must be 100 characters or fewer.`);
    // Names are compared in lower case for both kinds, so "a" and "A" clash in a query too.
    if (listed.has(key.toLowerCase())) throw new Error(`${name} is listed twice.`);
    listed.add(key.toLowerCase());
    // A line break would end a header line early, so header values are checked along with their
    // names. For a query only the name is. Breaks at either end are already trimmed.
    if (/[\r\n]/.test(kind === 'header' ? key + value : key)) {
      throw new Error(`${name} may not contain line breaks.`);
    }
    if (kind === 'header' && isCredentialHeader(key)) {
      throw new Error(
        `"${key}" carries this connector's credential, so it is set once in the sign-in settings rather than per action.`,
      );
    }
    checkTokens(value, name);
    // Its type and its style decide how the value is written into the request.
    return { ...row, key, value };
  });
}

function checkTokens(written: string, label: string): void {
  // Only the first refused token is reported. The next shows up after that one is mended.
  const [refused] = refusedTokensOf(written);
  if (refused === undefined) return;
  throw new Error(
    `${label} may not read "{{ ${refused} }}". Only input and results of earlier steps can be filled in.`,
  );
}

const MAX_ID = 80;

function freeActionId(name: string, taken: ReadonlySet<string>): string {
  const slug = slugOf(name);
  // An id has to begin with a letter: the slug "2-items" becomes "action-2-items", and an empty
  // slug becomes "action".
  const base = /^[a-z]/.test(slug) ? slug : ['action', slug].filter(Boolean).join('-');
  let id = base.slice(0, MAX_ID);
  // Cutting to 75 leaves room for a dash and four digits within the 80. If "list-items" is taken,
  // "list-items-2" is tried next.
  for (let count = 2; taken.has(id); count++) id = `${base.slice(0, MAX_ID - 5)}-${count}`;
  return id;
}
