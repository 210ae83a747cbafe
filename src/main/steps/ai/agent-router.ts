/*
 * Reads the routes from the lines of the step, asks a model for one key and matches the reply
 * against the list, so that only a configured key is stored in the results of the run. A failed
 * call and a reply that fits no route are treated alike: the step fails, or takes its fallback
 * route if its settings permit that. A stopped run and a rate limit are kept out of the fallback.
 */
import { NonRetryableError } from '#shared/errors';
import { lines, splitAtColon } from '#shared/steps/input-rules';
import type { StepContext } from '#shared/workflow/step-context';

import { RateLimitError } from '../../providers/gateway/rate-limit';
import { stepOutputKey } from '../../step-kit/result-keys';
import { failIfStopped } from '../../step-kit/run-turn';
import { providerFailure, stepGateway } from '../../step-kit/step-gateway';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { stripCodeFences } from '../support/code-fences';
import { promptOf } from './ai-context';
import { truncateForPrompt } from './prompt-text';

const MAX_SOURCE_LENGTH = 24_000;
const MAX_SHOWN_REPLY = 120;

const INSTRUCTION =
  'You are a routing classifier. Choose the single best route for the input from the provided list. Reply with ONLY the route key — no punctuation, no explanation.';

interface RouterRoute {
  readonly key: string;
  readonly description: string;
}

/** Has a model put an input into one of several named routes. */
export const handler: StepHandler = {
  type: 'AGENT_ROUTER',
  async execute(step, context) {
    const { bag, log } = context;
    const inputs = new StepInputs(step.inputs, context);
    const routes = parseRoutes(inputs.written('routes'));
    if (routes.length === 0) {
      // Another attempt would read the same empty settings, so the step gives up for good before
      // it asks a model.
      throw new NonRetryableError(
        'AI Router requires at least one route (add lines like "billing: payment questions").',
      );
    }
    // An empty message counts as none, and the prompt of the run takes its place.
    const source = inputs.textOr(
      'source',
      'What to decide about',
      bag.input.message || promptOf(context),
    );
    // This stands before the `try`, so a gateway that cannot be set up fails the step without a
    // fallback.
    const gateway = stepGateway(inputs, context, { purpose: ' for routing' });
    log.info(`Routing input across: ${keysOf(routes)}…`);

    let route: RouterRoute;
    try {
      // The reply is matched inside the `try`, so an unknown route reaches the fallback just as a
      // failed call does.
      route = chosenRoute(await gateway.chat(question(routes, source)), routes);
    } catch (error) {
      // Must come first: the call of a stopped run can fail as well, and would otherwise end in a
      // fallback route.
      failIfStopped(context);
      // Passed on as it is, so that callers can still tell it from other failures by its type.
      if (error instanceof RateLimitError) throw error;
      route = fallbackRoute(inputs, routes, providerFailure(error, context, 'classification'), log);
    }
    bag.results[stepOutputKey(step, 'route')] = route.key;
    log.info(`→ Route selected: ${route.key}`);
  },
  summary: (settings) => ({
    routes: routeList(settings.lines('routes')),
    outputKey: settings.key('outputKey', 'route'),
    model: settings.model,
  }),
};

/**
 * "billing: payment questions" gives the key and its description. A line without a description is
 * a valid route, while one with an empty key is dropped.
 */
function parseRoutes(text: string): RouterRoute[] {
  return lines(text)
    .map(splitAtColon)
    .map(([key, description = '']) => ({ key, description }))
    .filter(({ key }) => key);
}

function question(routes: readonly RouterRoute[], source: string) {
  const list = routes.map(({ key, description }) =>
    description ? `- ${key}: ${description}` : `- ${key}`,
  );
  // Only the input is shortened. The routes go in whole, since the reply has to name one of them.
  const input = truncateForPrompt(source, MAX_SOURCE_LENGTH);
  const content = ['Routes:', ...list, '', 'Input:', input, '', 'Best route key:'].join('\n');
  return [
    { role: 'system', content: INSTRUCTION },
    { role: 'user', content },
  ] as const;
}

/** Models like to dress up a single word: quotes, a code block, a full stop, a reason behind it. */
function chosenRoute(reply: string, routes: readonly RouterRoute[]): RouterRoute {
  // A reason on a later line is ignored, because just the first line is read.
  const [line = ''] = stripCodeFences(reply).split('\n');
  const candidate = line.replace(/^[`"'\s]+/, '').replace(/[`"'\s.,;:!?]+$/, '');
  // Goes from the strictest reading to the loosest, and the first hit wins. `**billing**: an
  // invoice` fits no key until it is cut at the colon and freed of its stars, which leaves
  // `billing`. A key such as `_internal_` is still found, because the first reading keeps its
  // underscores.
  const written = [candidate, bare(candidate), bare(candidate.split(':', 1)[0] ?? '')];
  const route = written.map((key) => findRoute(routes, key)).find(Boolean);
  if (route) return route;
  throw new Error(
    `AI returned unsupported route "${candidate.slice(0, MAX_SHOWN_REPLY) || '(empty)'}". Expected exactly one of: ${keysOf(routes)}.`,
  );
}

/** Without the marks of bold and italic text. */
const bare = (text: string): string =>
  text.replace(/^[`"'*_\s]+/, '').replace(/[`"'*_\s.,;:!?]+$/, '');

function fallbackRoute(
  inputs: StepInputs,
  routes: readonly RouterRoute[],
  reason: string,
  log: StepContext['log'],
): RouterRoute {
  const mayFallBack = inputs.choice('onFailure', ['fail', 'fallback'], 'fail') === 'fallback';
  // The fallback must itself be one of the routes. If it is not, the step fails with the reason of
  // the first failure.
  const route = mayFallBack && findRoute(routes, inputs.written('fallbackRoute'));
  if (!route) throw new Error(`AI Router classification failed: ${reason}`);
  log.warn(
    `AI Router classification failed; using explicitly configured fallback route "${route.key}". ${reason}`,
  );
  return route;
}

/**
 * Ignores case but returns the configured route, so a reply of `BILLING` is stored as `billing`.
 * Of two keys that differ only in case, the first wins.
 */
const findRoute = (routes: readonly RouterRoute[], key: string) =>
  routes.find((route) => route.key.toLowerCase() === key.toLowerCase());

const keysOf = (routes: readonly RouterRoute[]) => routes.map(({ key }) => key).join(', ');

function routeList(lines: readonly string[]): string {
  const routes = lines.map((line) => line.trim()).filter(Boolean);
  if (routes.length === 0) return '(none configured)';
  // Four routes a, b, c and d show as "4 route(s): a, b, c, …".
  const names = routes.slice(0, 3).map((route) => route.split(':', 1)[0]?.trim());
  return `${routes.length} route(s): ${names.join(', ')}${routes.length > 3 ? ', …' : ''}`;
}
