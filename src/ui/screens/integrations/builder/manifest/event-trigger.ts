/*
 * Maps the manifest's single webhook trigger to a form and back. Reading works without a trigger
 * and then gives blanks with "hex" as the encoding. Saving replaces the whole trigger with what
 * triggerOf builds from the form, or removes it when the form is null. triggerOf and pathsOf throw
 * at the first fault, before the manifest is touched. Formats of ids, header names and paths are
 * those of the manifest schema, by way of field-rules.
 */
import { type JsonRecord, isRecord, plainText, recordOf } from '#shared/workflow/json-value';

import type { DraftPair } from '../../editor/connector-draft';
import { isDataPath, isHeaderName, isTriggerId } from './field-rules';
import { changeManifest } from './manifest-text';

/** Deliveries of the service that start workflows. */
export interface WebhookForm {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  /** Names of fields, with where each is in a delivery. */
  readonly payloadPaths: readonly DraftPair[];
  readonly headerName: string;
  /**
   * Kept as typed, unlike the other texts, because a blank at its end counts.
   */
  readonly prefix: string;
  readonly encoding: 'hex' | 'base64';
  readonly timestampHeader: string;
}

const MAX_FIELDS = 20;

/**
 * Anything but an object under this key counts as no trigger.
 */
export const hasWebhook = (manifest: JsonRecord): boolean => isRecord(manifest['webhookTrigger']);

/**
 * The signature is nested in the manifest but flat in the form. The payload paths turn from an
 * object into rows, one for each field, so that they can be edited in order.
 */
export function webhookToForm(manifest: JsonRecord): WebhookForm {
  const trigger = recordOf(manifest['webhookTrigger']);
  const signature = recordOf(trigger['signature']);
  return {
    id: plainText(trigger['id']),
    name: plainText(trigger['name']),
    description: plainText(trigger['description']),
    payloadPaths: Object.entries(recordOf(trigger['payloadPaths'])).map(([key, path]) => ({
      key,
      value: plainText(path),
    })),
    headerName: plainText(signature['headerName']),
    prefix: plainText(signature['prefix']),
    encoding: signature['encoding'] === 'base64' ? 'base64' : 'hex',
    timestampHeader: plainText(signature['timestampHeader']),
  };
}

/** Without a form, the trigger goes. */
export const applyWebhookForm = (text: string, form: WebhookForm | null): string =>
  changeManifest(text, (manifest) => {
    if (form) manifest['webhookTrigger'] = triggerOf(form);
    else delete manifest['webhookTrigger'];
  });

function triggerOf(form: WebhookForm): JsonRecord {
  const id = form.id.trim();
  const name = form.name.trim();
  const headerName = form.headerName.trim();
  const timestampHeader = form.timestampHeader.trim();
  if (!id) {
    throw new Error(
      'Give this trigger an id — workflows use it to say which event they listen for.',
    );
  }
  // Capitals are refused, not lowered: "Paid" fails where "paid" passes.
  if (!isTriggerId(id)) {
    throw new Error(
      'A trigger id must start with a letter and use lowercase letters, numbers and dashes.',
    );
  }
  if (!name) {
    throw new Error(
      'Give this trigger a name — it is what users pick when starting a workflow from it.',
    );
  }
  // Asked before the format is checked, so that a blank name gets the reason why it is needed and
  // not a remark on its characters.
  if (!headerName) {
    throw new Error(
      'Name the header that carries the signature. Without one, anybody who learns the address could start your workflows.',
    );
  }
  if (!isHeaderName(headerName)) {
    throw new Error('A header name may use letters, numbers and dashes only.');
  }
  // This header is optional, so its format matters only once something is typed.
  if (timestampHeader && !isHeaderName(timestampHeader)) {
    throw new Error('The timestamp header may use letters, numbers and dashes only.');
  }
  // Some prefixes end with a blank, which belongs to them.
  const prefix = form.prefix.trim() && form.prefix;
  // An empty prefix or timestamp header is left out of the signature, while an empty description
  // is stored as it is.
  return {
    id,
    name,
    description: form.description.trim(),
    payloadPaths: pathsOf(form.payloadPaths),
    signature: {
      headerName,
      encoding: form.encoding,
      ...(prefix && { prefix }),
      ...(timestampHeader && { timestampHeader }),
    },
  };
}

function pathsOf(rows: readonly DraftPair[]): Readonly<Record<string, string>> {
  // A map knows only the names put into it. On a plain object, a field called "constructor" would
  // seem to be there already.
  const paths = new Map<string, string>();
  for (const row of rows) {
    const name = row.key.trim();
    const path = row.value.trim();
    // Only a wholly blank row is skipped. A name without a path goes on to isDataPath and is
    // refused as "(blank)".
    if (!name && !path) continue;
    if (!name) throw new Error('Give every field a name, or remove the empty row.');
    if (paths.has(name)) throw new Error(`The field "${name}" is listed twice.`);
    if (!isDataPath(path)) {
      throw new Error(
        `"${path || '(blank)'}" is not a path into the delivered payload — use something like "data.id".`,
      );
    }
    paths.set(name, path);
  }
  // Counted after the loop, so blank rows do not use up the limit: 20 named fields pass and 21
  // fail.
  if (paths.size > MAX_FIELDS) {
    throw new Error(`A connector may read at most ${MAX_FIELDS} fields from a delivery.`);
  }
  return Object.fromEntries(paths);
}
