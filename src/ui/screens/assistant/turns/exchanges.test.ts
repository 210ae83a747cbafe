/*
 * Checks how stored messages, the current turn and the remembered questions are joined into
 * exchanges.
 */
import type { AssistantMessage } from '#shared/records/assistant';

import { exchangesOf } from './exchanges';

/**
 * The id doubles as the content, so a question that shows its own id was read from the stored
 * message.
 */
const message = (
  id: string,
  role: AssistantMessage['role'],
  taskId: string | null = null,
): AssistantMessage => ({ id, role, taskId, content: id, sessionId: 'S', createdAt: '1' });

/**
 * The text differs from the content 'q1', which proves that the remembered question wins over the
 * stored one.
 */
const asked = new Map([
  ['q1', { text: 'Attached file: a.txt', attachments: [], operationId: 'O1' }],
]);

it('puts each answer under its question, whatever was asked while a run went on', () => {
  const messages = [
    message('run', 'user', 'T'),
    message('q1', 'user'),
    message('a1', 'assistant'),
    message('result', 'assistant', 'T'),
  ];
  const exchanges = exchangesOf({ messages, turn: undefined, asked });
  // The result comes last but lands under 'run' through the task id T, while 'a1' goes to the
  // latest question without a run.
  expect(
    exchanges.map(({ key, question, answers }) => [
      key,
      question?.text,
      ...answers.map(({ id }) => id),
    ]),
  ).toEqual([
    ['run', 'run', 'result'],
    ['O1', 'Attached file: a.txt', 'a1'],
  ]);
});

it('shows a question once, before and after it is stored', () => {
  const question = { text: 'Attached file: a.txt', attachments: [] };
  const turn = { operationId: 'O1', asked: question, state: 'running' } as const;
  const before = exchangesOf({ messages: [], turn, asked: new Map() });
  const after = exchangesOf({
    messages: [message('q1', 'user')],
    turn: { ...turn, questionId: 'q1' },
    asked,
  });
  // The key stays O1, first from the turn and then from the remembered question, so the entry
  // keeps its identity when the message is stored.
  expect([before, after].map((all) => all.map(({ key }) => key))).toEqual([['O1'], ['O1']]);
});
