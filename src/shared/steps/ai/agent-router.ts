/*
 * Describes a workflow step in which an agent sorts a request into one of several named routes,
 * and checks the step's inputs. The routes are one text with a "key: description" on each line,
 * which the checks split again whenever they run. The facts join those checks with the texts,
 * defaults and form fields for the same inputs, so an input's name has to agree in all of these
 * places.
 */
import { resultKeyField } from '#shared/steps/editor-fields';
import {
  faults,
  first,
  hasDuplicates,
  lines,
  option,
  required,
  rules,
  splitAtColon,
} from '#shared/steps/input-rules';
import { byOutputKey } from '#shared/steps/result-key-rules';
import type { StepFacts } from '#shared/steps/step-facts';
import type { WorkflowStep } from '#shared/workflow/definition';
import { stringInput } from '#shared/workflow/step-inputs';

const MAX_ROUTES = 50;
const MAX_ROUTE_DESCRIPTION = 500;

/**
 * Yields one message for each fault and goes on, so a single step can give several. An empty list
 * passes the loop without a message; the required rule for "routes" speaks of that case.
 */
function* routeFaults(step: WorkflowStep): Generator<string> {
  const routes = lines(stringInput(step, 'routes'));
  if (routes.length > MAX_ROUTES) yield `supports at most ${MAX_ROUTES} routes.`;
  const keys: string[] = [];
  for (const line of routes) {
    const [key, description] = splitAtColon(line);
    if (description === undefined) {
      yield `has a route missing a colon separator: "${line}". Format: "key: description"`;
      // Without a colon there is no key to collect, so this line can neither count as a duplicate
      // nor serve as the fallback.
      continue;
    }
    // Kept in lower case, so "Support" and "support" are duplicates. A key that fails the pattern
    // below is still collected.
    keys.push(key.toLowerCase());
    if (!/^[A-Za-z][A-Za-z0-9_-]{0,63}$/.test(key)) {
      yield `has invalid route key "${key}". Use 1-64 letters, numbers, underscores, or hyphens, starting with a letter.`;
    }
    // "support:" ends up here with an empty description, while "support" alone has already been
    // reported above.
    if (!description) yield `route "${key || '(empty)'}" requires a description.`;
    if (description.length > MAX_ROUTE_DESCRIPTION) {
      yield `route "${key}" description exceeds ${MAX_ROUTE_DESCRIPTION} characters.`;
    }
  }
  if (hasDuplicates(keys)) yield 'has duplicate route keys.';
  // A fallbackRoute left over from an earlier choice is not checked unless onFailure is
  // "fallback".
  if (stringInput(step, 'onFailure') !== 'fallback') return;
  const fallback = stringInput(step, 'fallbackRoute');
  if (!fallback) {
    yield 'requires fallbackRoute when onFailure is fallback.';
  } else if (!keys.includes(fallback.toLowerCase())) {
    // The comparison ignores case: "Support" is accepted for the route "support: technical".
    yield `fallback route "${fallback}" is not one of its configured route keys.`;
  }
}

/**
 * The values "fail" and "fallback" stand in the validation, the defaults and the form, and
 * routeFaults compares with the second, so they must change together. The same holds for the
 * result key "route". The form starts with empty routes, which the required rule covers until
 * somebody fills them in.
 */
export const facts: StepFacts = {
  contract: {
    type: 'AGENT_ROUTER',
    title: 'Agent Router',
    category: 'control',
    description: 'Classifies requests into named execution routes.',
    inputs: {
      routes: 'support: technical\nbilling: invoice',
      source: '{{ input.message }}',
      outputKey: 'route',
    },
    requiredInputs: ['routes'],
    outputs: [{ key: 'route', type: 'string', description: 'Selected route name' }],
  },
  destructive: false,
  taskStatus: 'EXECUTING',
  capability: 'send routing data to configured AI providers',
  draftName: 'AI Router',
  resultKeys: byOutputKey('route'),
  validate: rules(
    'Router',
    first(
      required('routes', 'requires at least one route (format: "key: description", one per line).'),
      faults(routeFaults),
      option('onFailure', 'fail', 'fallback'),
    ),
  ),
  agent: 'required',
  defaultInputs: { source: '{{ input.message }}', outputKey: 'route', onFailure: 'fail' },
  forModels: {
    does: 'classify input into routes',
    inputs: {
      routes: 'support: technical questions\nbilling: invoices and payments',
      source: '{{ input.message }}',
      outputKey: 'route',
    },
  },
  editor: {
    group: 'ai',
    description: 'Has an agent decide which way a request goes, for later steps to follow.',
    icon: 'shuffle',
    alsoFoundAs: 'decide, route, direct',
    inputs: [
      {
        key: 'routes',
        label: 'Routes',
        kind: 'textarea',
        required: true,
        placeholder: 'support: something does not work\nbilling: questions about an invoice',
        help: 'One a line: a short name, a colon, and when to choose it.',
      },
      {
        key: 'source',
        label: 'What to decide about',
        kind: 'textarea',
        placeholder: '{{ input.message }}',
      },
      {
        key: 'onFailure',
        label: 'When no route can be found',
        kind: 'select',
        options: ['fail', 'fallback'],
        optionLabels: ['Fail the step', 'Take a certain route'],
      },
      {
        key: 'fallbackRoute',
        label: 'That route',
        kind: 'identifier',
        required: true,
        placeholder: 'support',
        showWhen: { key: 'onFailure', equals: ['fallback'] },
      },
      resultKeyField('route'),
    ],
    startInputs: { routes: '', source: '{{ input.message }}', fallbackRoute: '' },
  },
};
