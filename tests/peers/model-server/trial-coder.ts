import { posix } from 'node:path';

import type { ChatRequest } from './wire-formats';

/** One of the actions that the application's coding agent takes from its model. */
interface Action {
  readonly action: string;
  readonly path?: string;
  readonly [field: string]: unknown;
}

/** What the coder knows when it chooses: it must do without what a long history has lost. */
interface Situation {
  readonly request: string;
  readonly observation: string;
  /** Its own last action, when the history still has it. */
  readonly last: Action | undefined;
}

type Rule = readonly [
  observation: RegExp,
  choose: (match: RegExpExecArray, situation: Situation) => Action | string | undefined,
];

const PAGE = '<!doctype html>\n<title>Hello</title>\n<h1>Hello from the trial model</h1>\n';
const RUN_TESTS: Action = { action: 'run_command', command: 'node --test' };
const LOOK_AROUND: Action = { action: 'list_files', path: '.', thought: 'What is here?' };

const finish = (summary: string): Action => ({ action: 'finish', summary });

/** The faults that the coder can mend, in plain JavaScript. */
const REPAIRS: readonly (readonly [fault: RegExp, repair: string])[] = [
  [/return (\w+) - (\w+);/, 'return $1 + $2;'],
  [/return (\w+) > (\w+) \? \2 : \1;/, 'return $1 > $2 ? $1 : $2;'],
];

const mend = (path: string, text: string): Action | undefined => {
  const found = REPAIRS.find(([fault]) => fault.test(text));
  if (!found) return undefined;
  const [old = ''] = found[0].exec(text) ?? [];
  return { action: 'patch_file', path, old_str: old, new_str: old.replace(...found) };
};

/** The first rule that fits what the agent has just seen, and has an answer, decides. */
const RULES: readonly Rule[] = [
  [/^The user answered|^The user (?:did not answer|chose not)/, () => LOOK_AROUND],
  [/^REJECTED: you called finish/, () => finish('There was nothing left to do.')],
  // Now and then a model forgets the form.
  [/^Patched /, () => 'Good. Now I will run the test again.'],
  [/\[exit 0\]\s*$/, () => finish('Mended the fault. The test passes now.')],
  [/^Wrote index\.html/, () => finish('Wrote index.html.')],
  [/^index\.html already matched/, () => finish('index.html needs no change.')],
  // A failing test names its file.
  [/test at ([\w./-]+\.m?js):\d+/, ([, path]) => ({ action: 'read_file', path })],
  // A test names what it tests.
  [
    /from '(\.{1,2}\/[\w./-]+)'/,
    ([, path = ''], { last }) => ({
      action: 'read_file',
      path: posix.join(posix.dirname(last?.path ?? '.'), path),
    }),
  ],
  [/^([\w./-]+):\d+: (.*)$/m, ([, path = '', line = '']) => mend(path, line)],
  [/[^]*/, ([text], { last }) => (last?.path ? mend(last.path, text) : undefined)],
  [/\.test\.m?js$/m, () => RUN_TESTS],
  [
    /[^]*/,
    (_text, { last }) =>
      last?.action === 'list_files'
        ? { action: 'write_file', path: 'index.html', contents: PAGE }
        : { action: 'search', query: '/return \\w+ [->] \\w+/' },
  ],
];

const CORRECTION = /(?:^|\n\n)CORRECTION: [^]*$/;

/**
 * A coder without a mind, for a small repository with a failing test: it looks around, runs the
 * test, reads, mends and runs it again. Asked to "ask me", it asks first. Lines of the request that
 * begin with "do" and an action are all that it does.
 */
export function answerAsTrialCoder({ messages }: ChatRequest): string {
  const [, opening, ...later] = messages;
  const request = /# Current Request.*\n([^]*?)\n# Execution contract/.exec(
    opening?.text ?? '',
  )?.[1];
  const heard = later.filter(({ role }) => role === 'user').map(({ text }) => text);
  // A correction comes in one message with what the model was told before.
  const isCorrected = CORRECTION.test(messages.at(-1)?.text ?? '');
  const said = later.findLast(({ role }) => role !== 'user')?.text;
  const situation: Situation = {
    request: request ?? '',
    observation:
      heard
        .at(-1)
        ?.replace(CORRECTION, '')
        .replace(/^Observation:\n/, '') ?? '',
    last: said === undefined ? undefined : JSON.parse(said),
  };
  const answer = choose(situation);
  if (typeof answer !== 'string') return JSON.stringify(answer);
  return isCorrected ? JSON.stringify(RUN_TESTS) : answer;
}

function choose(situation: Situation): Action | string {
  const { request, observation, last } = situation;
  const orders = [...request.matchAll(/^do (\{.*\})$/gm)].map(([, order = '']) =>
    JSON.stringify(JSON.parse(order)),
  );
  if (orders.length > 0) {
    const next =
      last?.action === 'finish' ? undefined : orders[orders.indexOf(JSON.stringify(last)) + 1];
    return next ? JSON.parse(next) : finish('Did all that was asked.');
  }
  if (!observation) {
    return /ask me/i.test(request)
      ? { action: 'ask_user', question: 'Shall I mend the test?', options: ['Yes', 'No'] }
      : LOOK_AROUND;
  }
  for (const [pattern, answer] of RULES) {
    const match = pattern.exec(observation);
    const chosen = match && answer(match, situation);
    if (chosen) return chosen;
  }
  return LOOK_AROUND;
}
