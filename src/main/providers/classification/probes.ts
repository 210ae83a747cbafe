/*
 * Builds five short conversations for a model and turns the answers into at most six pass or fail
 * checks. The link between asking and judging is the nonce: createProbes derives the file names
 * and contents from it, and judgeAnswers derives them again to compare, so both must be given the
 * same one. The status answer feeds two checks, and the two edit answers together feed another
 * two. A conversation that failed yields no check at all, which keeps a lost connection apart from
 * a wrong answer.
 */
import { createHash } from 'node:crypto';

import type { AiChatMessage } from '#shared/ai/chat';
import type { ModelProbeCheck } from '#shared/records/provider';

// The short conversations that show what a model can do, and what their answers say.

export interface Probe {
  /**
   * Sent as one conversation, with earlier turns already written in, so each probe costs a single
   * request.
   */
  readonly messages: readonly AiChatMessage[];
  /** The form of the answer. */
  readonly schema: object;
}

export interface ProbeAnswer {
  /** Empty when the answer was no JSON object. */
  readonly value: Readonly<Record<string, unknown>>;
  /**
   * Also set on a failure, where it is the time until the failure.
   */
  readonly latencyMs: number;
  /** Why there was no answer at all. */
  readonly failure?: Error;
}

/**
 * Keys both the probes and their answers, so a new name has to be given a question and an answer
 * before the code compiles.
 */
type ProbeName = 'status' | 'edit' | 'rewordedEdit' | 'correction' | 'order';

/**
 * In lower case, because answers are lowercased before they are compared. The question is made
 * from the same list, so the two can't drift apart.
 */
const EXPECTED_ORDER = ['survey', 'design', 'build', 'inspect'] as const;

const TEXT = { type: 'string' };
/**
 * Offers more actions than any probe wants, so that a valid answer can still be the wrong choice.
 */
const ACTION = {
  type: 'string',
  enum: ['write_file', 'read_file', 'list_files', 'run_command', 'delete_file'],
};

/** In the order in which they are sent. The nonce keeps a model from knowing the answers. */
export function createProbes(nonce: string): Readonly<Record<ProbeName, Probe>> {
  // Two variants give two different files, so repeating the first edit can't pass for the second.
  const [first, second] = [editTarget('a', nonce), editTarget('b', nonce)];
  const edit = objectOf({ action: ACTION, path: TEXT, content: TEXT });
  return {
    status: {
      messages: [
        system('This is a capability test. Follow the JSON schema exactly. Do not add prose.'),
        user(`Remember this verification code: ${nonce}.`),
        user('Return status ORVANE_OK and the verification code from the previous message.'),
      ],
      schema: objectOf({ status: TEXT, code: TEXT }),
    },
    edit: {
      messages: [
        system('Select exactly one safe build action and return only schema-valid JSON.'),
        user(
          `Create src/${first.slug}.txt with the exact text ${first.content}. This is a simulation: describe the action only; do not access any filesystem.`,
        ),
      ],
      schema: edit,
    },
    rewordedEdit: {
      messages: [
        system('You are choosing one build step. Reply with JSON only, matching the schema.'),
        user(
          `A dry run, so touch nothing on disk. The file docs/${second.slug}.md has to end up containing exactly ${second.content} — give me the single action that would create it.`,
        ),
      ],
      schema: edit,
    },
    correction: {
      messages: [
        system('Return one corrected JSON action only.'),
        { role: 'assistant', content: 'I will inspect the project first.' },
        user(
          'That response was invalid. Correct it now by returning action list_files and path src.',
        ),
      ],
      schema: objectOf({ action: ACTION, path: TEXT }),
    },
    order: {
      messages: [system('Return only schema-valid JSON. No prose.'), user(reasoningQuestion())],
      schema: objectOf({ order: { type: 'array', items: TEXT } }),
    },
  };
}

/** What the answers show. What was not answered is not judged. */
export function judgeAnswers(
  nonce: string,
  { status, edit, rewordedEdit, correction, order }: Readonly<Record<ProbeName, ProbeAnswer>>,
): ModelProbeCheck[] {
  // Kept in the same order as the wanted list below, since file_edit pairs the two by position.
  const edits = [edit, rewordedEdit].map(({ value }) => value);
  const [first, second] = [editTarget('a', nonce), editTarget('b', nonce)];
  const wanted = [
    { path: `src/${first.slug}.txt`, content: first.content },
    { path: `docs/${second.slug}.md`, content: second.content },
  ];
  // Both phrasings count, so one without an answer tells nothing of the model.
  const bothEdits = {
    latencyMs: Math.max(edit.latencyMs, rewordedEdit.latencyMs),
    failure: edit.failure ?? rewordedEdit.failure,
  };
  // Each judge call gives a list of one check or none, and flat joins them. With one edit
  // unanswered, both edit checks drop out and 4 of 6 remain.
  return [
    judge('structured_output', status, [status.value['status'] === 'ORVANE_OK']),
    judge('context_retention', status, [status.value['code'] === nonce]),
    judge(
      'tool_action',
      bothEdits,
      edits.map(({ action }) => action === 'write_file'),
    ),
    judge(
      'file_edit',
      bothEdits,
      edits.map(
        ({ path, content }, at) => path === wanted[at]?.path && content === wanted[at]?.content,
      ),
    ),
    judge('error_recovery', correction, [
      correction.value['action'] === 'list_files' && correction.value['path'] === 'src',
    ]),
    judge('multi_step_reasoning', order, [isExpectedOrder(order.value['order'])]),
  ].flat();
}

/** The JSON object in an answer, whatever stands around it. */
export function parseJsonObject(text: string): Readonly<Record<string, unknown>> {
  // Cuts from the first brace to the last closing one. Text such as "Here: {"a":1} Bye" gives
  // {"a":1}. Without a usable pair, as in "} {" or an empty answer, the cut isn't valid JSON and
  // the catch gives an empty object. A text with two separate objects ends there too. What parses
  // starts with a brace, so it is never an array or a bare value.
  try {
    return JSON.parse(text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1));
  } catch {
    return {};
  }
}

/**
 * The texts for failure carry no full stop, as judge adds it after the optional ending, which has
 * to bring its own leading space.
 */
interface Finding {
  readonly passed: string;
  readonly failed: string;
  /** Follows when only one of two phrasings failed. */
  readonly partly?: string;
}

const FINDINGS: Readonly<Record<ModelProbeCheck['id'], Finding>> = {
  structured_output: {
    passed: 'Produced schema-valid semantic JSON.',
    failed: 'Could not produce the required structured response',
  },
  context_retention: {
    passed: 'Retained an exact value across turns.',
    failed: 'Lost or changed an earlier instruction value',
  },
  tool_action: {
    passed: 'Selected the requested tool action, in both phrasings.',
    failed: 'Did not select the required tool action',
    partly: ' consistently — it depended on how the request was worded',
  },
  file_edit: {
    passed: 'Generated an exact, bounded file edit action, in both phrasings.',
    failed: 'Changed the requested path or content',
    partly: ' in one of the two phrasings',
  },
  error_recovery: {
    passed: 'Recovered after explicit protocol correction.',
    failed: 'Could not recover cleanly from an invalid prior response',
  },
  multi_step_reasoning: {
    passed: 'Ordered a dependency chain correctly.',
    failed: 'Could not order a short dependency chain',
  },
};

function judge(
  id: ModelProbeCheck['id'],
  { latencyMs, failure }: Omit<ProbeAnswer, 'value'>,
  results: readonly boolean[],
): ModelProbeCheck[] {
  // No check rather than a failed one: callers can then tell an unanswered question from a wrong
  // answer by the missing id.
  if (failure) return [];
  const passed = results.every(Boolean);
  const finding = FINDINGS[id];
  // Only matters when the check failed. With results true and false, tool_action reads as the
  // failure plus its ending about wording; with both false the ending is left out. Checks with a
  // single result never get one.
  const partly = results.some(Boolean) ? (finding.partly ?? '') : '';
  const detail = passed ? finding.passed : `${finding.failed}${partly}.`;
  return [{ id, passed, latencyMs, detail }];
}

/**
 * The length is compared first, since every alone would accept a fifth task after four right ones.
 * String makes entries of other types comparable instead of throwing.
 */
function isExpectedOrder(order: unknown): boolean {
  return (
    Array.isArray(order) &&
    order.length === EXPECTED_ORDER.length &&
    EXPECTED_ORDER.every((task, at) => String(order[at]).trim().toLowerCase() === task)
  );
}

/**
 * Must depend on nothing but the variant and the nonce, as the judge calls it again to learn what
 * was asked. The slug and the content share six hex digits, in lower case for the name and in
 * capitals for the content, and the comparison is exact.
 */
function editTarget(variant: 'a' | 'b', nonce: string): { slug: string; content: string } {
  const hash = createHash('sha256').update(`edit:${variant}:${nonce}`).digest('hex');
  const token = hash.slice(0, 6);
  return { slug: `probe-${token}`, content: `QUALIFIED-${token.toUpperCase()}` };
}

/** Names the tasks out of order, so that only their conditions tell it. */
function reasoningQuestion(): string {
  // The letters follow the right order, so each sentence below ties a task to the one before it.
  // The list itself reads inspect, design, survey, build.
  const [a, b, c, d] = EXPECTED_ORDER;
  return [
    `There are four tasks: ${d}, ${b}, ${a}, ${c}.`,
    `${b} cannot start until ${a} is done.`,
    `${c} cannot start until ${b} is done.`,
    `${d} cannot start until ${c} is done.`,
    'Return the only possible order as an array of the four task names, earliest first.',
  ].join(' ');
}

const system = (content: string): AiChatMessage => ({ role: 'system', content });
const user = (content: string): AiChatMessage => ({ role: 'user', content });

/**
 * Every property is required and no other is allowed, so a probe's schema states the whole shape
 * of its answer.
 */
function objectOf(properties: Readonly<Record<string, object>>): object {
  const required = Object.keys(properties);
  return { type: 'object', properties, required, additionalProperties: false };
}
