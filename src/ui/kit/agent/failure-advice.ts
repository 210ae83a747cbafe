import { isHostUnreachableError, isRateLimitError } from '#shared/ai/failure-class';

const matches = (marks: RegExp) => (message: string) => marks.test(message);

/** The service does not let this key in. */
export const isKeyRefusal = matches(
  /\b(?:error|responded|status) 40[13]\b|unauthori[sz]ed|forbidden|api key/i,
);

/** The first that fits says what the user can do about a failed call. */
const ADVICE: readonly (readonly [fits: (message: string) => boolean, advice: string])[] = [
  [
    matches(/cost governance/i),
    'A budget stopped this call. Raise it under Analytics, or wait for the next month.',
  ],
  [
    isRateLimitError,
    'The service limits your calls. Put the limits of your plan under Rate Limits, and Orvane keeps to them.',
  ],
  [isKeyRefusal, 'The service did not accept the key. Edit the agent and enter it again.'],
  [
    isHostUnreachableError,
    'The address did not answer. Check it, and the network of this machine, then test the agent.',
  ],
  [
    matches(/context|too many tokens|too (?:long|large)|length limit/i),
    'The request or its answer was too long. Ask for less at once, or choose a model that takes more.',
  ],
  [
    matches(/model.*(?:not found|not exist|no longer|deprecated|retired|decommissioned)/i),
    'The service does not have this model any more. Test the agent, and choose one that answers.',
  ],
  [matches(/\berror 5\d\d\b/i), 'The service itself has a fault. Try again in a few minutes.'],
];

/** What the user can do next, or nothing where only the message itself can tell. */
export function adviceFor(message: string): string | undefined {
  return ADVICE.find(([fits]) => fits(message))?.[1];
}
