import {
  isConnectivityError,
  isKeyRefusal,
  isNoCreditError,
  isRateLimitError,
  isRequestTooLong,
  isWorkerTimeoutError,
  saysModelIsGone,
} from './failure-class';

const matches = (marks: RegExp) => (message: string) => marks.test(message);

/** What a provider's own words mean, and what helps: the rest of a sentence about the agent. */
const ADVICE: readonly (readonly [
  fits: (message: string, model: string) => boolean,
  advice: string,
])[] = [
  [
    matches(/cost governance/i),
    'was not asked, as a limit on costs stopped the call. Raise it under Analytics or in the governance policy, or wait for the next month.',
  ],
  [isNoCreditError, 'has no credit left. Add some at the provider, or choose another agent.'],
  [isKeyRefusal, 'did not accept the key. Edit the agent on the Agents page, and enter it again.'],
  [
    matches(/\berror 403\b|\bforbidden\b/i),
    'turned the request away. A proxy of your network may block it, or the service does not serve this account or country.',
  ],
  [
    (message, model) =>
      model
        ? saysModelIsGone(message, model)
        : /model.*(?:not found|not exist|no longer|deprecated|retired|decommissioned)/i.test(
            message,
          ),
    'no longer has the chosen model. Test the agent on the Agents page, and choose one that answers.',
  ],
  [
    isRateLimitError,
    'takes no more requests for now. Wait a little, enter the limits of your plan under Rate Limits, or choose another agent.',
  ],
  [
    (message) => isRequestTooLong(message) || /length limit/i.test(message),
    'cannot read or write this much at once. Ask for less, or choose a model that takes more.',
  ],
  [isWorkerTimeoutError, 'did not answer in time. Try again, or choose a faster model.'],
  [
    isConnectivityError,
    'cannot be reached. Check that it is running and that this machine is online, then try again.',
  ],
  [
    matches(/\berror 5\d\d\b/i),
    'could not answer, as the service has a fault. Try again in a few minutes, or choose another agent.',
  ],
];

/**
 * What the user can do about a failed call, to stand behind the agent's name, or nothing where only
 * the message itself can tell.
 */
export function adviceFor(message: string, model = ''): string | undefined {
  return ADVICE.find(([fits]) => fits(message, model))?.[1];
}

/** How the failure of a task begins for which no agent gave an answer. */
const NO_AGENT_ANSWERED = 'All AI providers failed';

/** The same for the message of a failed task, if it failed for want of an agent's answer. */
export const adviceForTask = (message: string): string | undefined =>
  message.startsWith(NO_AGENT_ANSWERED) ? adviceFor(message) : undefined;
