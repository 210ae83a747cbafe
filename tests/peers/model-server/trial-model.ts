import type { Answer } from './model-server';
import { ANALYSIS_RULES, answerAsAnalyst } from './trial-analyst';
import { APP_DRAFTING_RULES } from './trial-app-drafter';
import { answerAsTrialCoder } from './trial-coder';
import { DESIGN_RULES } from './trial-designer';
import { DRAFTING_RULES } from './trial-drafter';
import { PLANNING_RULES } from './trial-planner';
import { TALKING_RULES } from './trial-talker';
import type { ChatRequest } from './wire-formats';

type Rule = readonly [
  lastMessage: RegExp,
  answer: (parts: readonly string[], chat: ChatRequest) => Answer,
];

const json = (value: unknown) => JSON.stringify(value, null, 2);

const PAGE = '<!doctype html>\n<title>Hello</title>\n<h1>Hello from the trial model</h1>\n';

const TASK = {
  id: '1',
  title: 'Add a page',
  description: 'Create index.html',
  priority: 'high',
  estimatedComplexity: 'low',
};

const writeFile = ([path, content]: readonly string[]) =>
  json({ action: 'write_file', path, content });

const RULES: readonly Rule[] = [
  // Write one of these in any chat to see how the application takes a failure.
  [/simulate ([45]\d\d)/, ([status]) => ({ status: Number(status), retryAfter: '10' })],
  [/simulate an error/, () => ({ text: ['Half an', ' answer'], ending: 'error' })],
  [/simulate a break/, () => ({ text: ['Half an', ' answer'], ending: 'break' })],
  [/simulate silence/, () => ({ ending: 'silence' })],
  [/simulate half an answer/, () => ({ text: ['Half an', ' answer'], ending: 'half' })],
  [/simulate a limit/, () => ({ text: 'Once upon a', ending: 'limit' })],
  [/simulate a refusal/, () => ({ ending: 'refusal' })],
  [/simulate a flood/, () => ({ status: 500, errorBytes: 1_500_000_000 })],
  [/simulate a redirect to (\S+)/, ([redirectTo]) => ({ redirectTo })],

  // What a model must get right to count as one for chats, reasoning and builds.
  [
    /status (ORVANE_OK) and the verification code/,
    ([status], { messages }) => {
      const said = messages.map(({ text }) => text).join('\n');
      const code = /verification code: (\w+)/.exec(said)?.[1];
      return json({ status, code });
    },
  ],
  [/^Create (\S+) with the exact text (\S+)\. This is a simulation/, writeFile],
  [/The file (\S+) has to end up containing exactly (\S+) —/, writeFile],
  [/returning action (\w+) and path (\w+)\./, ([action, path]) => json({ action, path })],
  [/There are four tasks: /, () => json({ order: ['survey', 'design', 'build', 'inspect'] })],

  // The application's own requests.
  ...PLANNING_RULES,
  ...DRAFTING_RULES,
  ...APP_DRAFTING_RULES,
  ...DESIGN_RULES,
  ...ANALYSIS_RULES,
  ...TALKING_RULES,
  [/"questions": \[/, () => json({ questions: [] })],
  [/"estimatedComplexity"/, () => json([TASK])],
  [
    /"edits":\[/,
    () => {
      const edits = [{ path: 'index.html', action: 'create', contents: PAGE }];
      return json({ summary: 'Added a page', edits });
    },
  ],
];

/** A coding agent is offered this action. */
const AGENT_ACTION = '"action":"finish"';

/**
 * A model without a mind: it passes the application's checks, answers its fixed requests in the
 * right shape, codes as the trial coder does, and repeats all else.
 */
export function answerAsTrialModel(chat: ChatRequest): Answer {
  const text = chat.messages.at(-1)?.text ?? '';
  for (const [pattern, answer] of RULES) {
    const match = pattern.exec(text);
    if (match) return answer(match.slice(1), chat);
  }
  const questions = answerAsAnalyst(chat);
  if (questions) return questions;
  if (chat.messages[0]?.text.includes(AGENT_ACTION)) {
    return { text: answerAsTrialCoder(chat).split(/(?<=\W)/), pauseMs: 5 };
  }
  return {
    text: `I am the trial model and only repeat what I read. ${text}`
      .split(/(?<=\s)/)
      .slice(0, 200),
    pauseMs: 20,
  };
}
