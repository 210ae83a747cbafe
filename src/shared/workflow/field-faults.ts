/*
 * Turns a raw zod issue into a sentence for the user. placeOf splits the path of the issue into
 * the step that owns the field and the field itself, and describeFieldFault picks the wording by
 * the code of the issue. The helpers below put values, lists of choices and similar step types
 * into words.
 */
import type { z } from 'zod';

import { STEP_TYPES } from '#shared/step-types';
import { shortened } from '#shared/text/start-of';
import { isRecord, plainText } from '#shared/workflow/json-value';

/** What is wrong with one field of a workflow document, in a sentence that names the step. */

type Fault = z.core.$ZodRawIssue;

/** Marks the faults of numbers that must be whole. */
export const WHOLE_NUMBER = { whole: true };

/**
 * Looked up with the type names of zod and with the results of `typeof`, so both read alike in a
 * sentence.
 */
const KINDS: Readonly<Record<string, string>> = {
  string: 'a text',
  number: 'a number',
  boolean: 'true or false',
  object: 'an object',
  record: 'an object',
  array: 'a list',
};

/** Undefined where the fault has a sentence of its own. */
export function describeFieldFault(fault: Fault, document: unknown): string | undefined {
  const { owner, field } = placeOf(fault.path ?? [], document);
  const { input } = fault;
  // No field is left when the path ends at the step or at the document itself.
  if (!field) return `${owner} must be an object, not ${kindOf(input)}.`;
  // Comes before the codes, so a missing value reads as missing whatever check it failed.
  if (input === undefined) return `${owner} has no ${field}.`;
  // Turns "The workflow" into "the workflow" within the sentence; "Step ..." does not begin with
  // "The" and stays.
  const subject = `The ${field} of ${owner.replace(/^The/, 'the')}`;
  switch (fault.code) {
    case 'invalid_type':
      return `${subject} must be ${KINDS[fault.expected] ?? fault.expected}, not ${kindOf(input)}.`;
    case 'invalid_value':
      if (field === 'type')
        return `${owner} has the unknown type ${written(input)}.${typesLike(input)}`;
      return `${subject} must be ${oneOf(fault.values)}, not ${written(input)}.`;
    case 'too_small':
      return `${subject} must be at least ${fault.minimum}.`;
    case 'too_big':
      return `${subject} must be at most ${fault.maximum}.`;
    case 'custom':
      // Compared by identity: the check has to pass the WHOLE_NUMBER object itself, an equal one
      // does not count.
      return fault.params === WHOLE_NUMBER ? `${subject} must be a whole number.` : undefined;
    default:
      return undefined;
  }
}

/** The innermost step around a place, or the workflow, and the field in it. */
function placeOf(path: readonly PropertyKey[], document: unknown) {
  let owner = 'The workflow';
  let ownerEnd = 0;
  let value = document;
  // For ['steps', 2, 'inputs', 'url'] the owner is the third step, by its name, its id or as "Step
  // 3", and the field is `inputs.url`. Later steps on the path replace earlier ones, so the
  // innermost wins.
  for (const [index, key] of path.entries()) {
    if (isRecord(value)) value = value[String(key)];
    else value = Array.isArray(value) ? value[Number(key)] : undefined;
    const list = path[index - 1];
    if (typeof key !== 'number' || (list !== 'steps' && list !== 'loopBody')) continue;
    const name = isRecord(value) && (plainText(value.name).trim() || plainText(value.id).trim());
    owner = name ? `Step "${name}"` : `Step ${key + 1}`;
    ownerEnd = index + 1;
  }
  return { owner, field: path.slice(ownerEnd).join('.') };
}

function kindOf(value: unknown): string {
  if (value == null) return 'empty';
  // Lists are asked for first, because `typeof` calls them objects too.
  return KINDS[Array.isArray(value) ? 'array' : typeof value] ?? typeof value;
}

const MAX_SHOWN = 60;

function written(value: unknown): string {
  // JSON.stringify gives undefined for values such as functions, hence the fallback.
  return shortened(JSON.stringify(value) ?? String(value), MAX_SHOWN);
}

function oneOf(values: readonly unknown[]): string {
  const all = values.map(written);
  // Three values read as "a, b or c".
  return all.length > 1 ? `${all.slice(0, -1).join(', ')} or ${all.at(-1)}` : (all[0] ?? '');
}

/** Those that share a word with what somebody wrote. */
function typesLike(type: unknown): string {
  // 'send-mail' gives SEND and MAIL, and SEND is a part of EMAIL_SEND. Words of one or two letters
  // are too common to suggest anything.
  const words = String(type)
    .toUpperCase()
    .split(/[^A-Z]+/)
    .filter((word) => word.length > 2);
  const alike = STEP_TYPES.filter((known) => known.split('_').some((word) => words.includes(word)));
  return alike.length > 0 ? ` Did you mean ${oneOf(alike.slice(0, 4))}?` : '';
}
