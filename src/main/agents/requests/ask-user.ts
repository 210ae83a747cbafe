/*
 * Puts a question of the agent before the user and turns the outcome into text for the model. The
 * number of questions is kept in the bag of the run's context, so it holds across calls. An
 * answer, a timeout and a skipped question all come back as text; a cancelled one throws instead.
 */
import type { AgentAction } from '#shared/agent/actions';
import { truncate } from '#shared/agent/texts';
import { WorkflowCancelledError } from '#shared/workflow/errors';
import type { StepContext } from '#shared/workflow/step-context';

import { logAgent } from '../log-agent';
import { agentRequestService } from './agent-request-service';
import { askerOf } from './asker';

const MAX_AGENT_QUESTIONS_PER_RUN = 4;
const QUOTED_CHARS = 200;

/**
 * The reply to an answered question must begin with these words and no other reply may, since
 * `isUserAnswer` compares just the start.
 */
const ANSWERED = 'The user answered your question';

/** Whether the user has said something, by what the agent's model reads. */
export const isUserAnswer = (observation: string): boolean => observation.startsWith(ANSWERED);

/** Puts the agent's question to the user, and answers with what its model should know. */
export async function askUser(context: StepContext, action: AgentAction): Promise<string> {
  // The summary steps in only when the question is missing, not when it is blank. A blank question
  // gets the hint below and doesn't count against the limit.
  const question = (action.question ?? action.summary ?? '').trim();
  if (!question) return 'ask_user requires "question": one clear question for the user.';
  const asked = context.bag.agentQuestionsAsked ?? 0;
  // The fourth question still passes, with 3 asked before it; the fifth is turned down without
  // reaching the user.
  if (asked >= MAX_AGENT_QUESTIONS_PER_RUN) {
    return `You have already asked ${asked} questions in this run. Do not ask again: proceed with the most reasonable assumption, and state it in your finish summary.`;
  }
  // Counted before the wait, so a question that times out or is skipped uses up one of the four
  // too.
  context.bag.agentQuestionsAsked = asked + 1;

  const options = action.options ?? [];
  logAgent(context, 'status', 'Waiting for your answer', question);
  context.observeAgent?.({
    category: 'policy',
    name: 'Question for the user',
    status: 'info',
    attributes: { options: options.length },
  });
  const { status, choices, text } = await agentRequestService.askQuestion({
    ...askerOf(context),
    question,
    detail: action.thought,
    options,
    multiSelect: action.multi_select,
  });

  if (status === 'cancelled') throw new WorkflowCancelledError();
  if (status !== 'answered') {
    const why =
      status === 'timeout' ? 'The user did not answer in time' : 'The user chose not to answer';
    logAgent(context, 'status', why, question);
    return `${why}. Proceed with the most reasonable choice, and state the assumption you made in your finish summary.`;
  }
  // The user can both choose and type, which gives for example "Chose: A; B" and "Said: only for
  // now".
  const parts = [
    ...(choices.length > 0 ? [`Chose: ${choices.map(({ label }) => label).join('; ')}`] : []),
    ...(text ? [`Said: ${text}`] : []),
  ];
  logAgent(context, 'status', 'You answered', parts.join(' — '));
  return `${ANSWERED} "${truncate(question, QUOTED_CHARS)}". ${parts.join('. ')}. Continue the work accordingly.`;
}
