/*
 * Builds, once when the module loads, four texts that tell a model how to write workflow steps.
 * Two are written by hand; the other two are derived from STEP_TYPES and STEPS, so they follow the
 * step contracts and keep the order of STEP_TYPES. Each text is a heading and its lines joined by
 * newlines.
 */
import { STEP_TYPES } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';

/** What a model must know beside the types of steps, or it guesses. */

const BRANCHES_EXAMPLE = JSON.stringify([
  {
    kind: 'when',
    label: 'True',
    condition: {
      match: 'all|any',
      rules: [{ variable: 'results.httpResponse.status', operator: 'equals', value: '200' }],
    },
    steps: [{ type: '...', name: '...', inputs: {} }],
  },
  { kind: 'else', label: 'Else', steps: [{ type: '...', name: '...', inputs: {} }] },
]);

/**
 * The example passes through JSON.stringify, so the model sees quoted keys on one line, just as it
 * has to write them. In it "all|any" and "..." mark what the model has to fill in.
 */
export const BRANCHING_SHAPE = [
  '# Branching shape (for CONDITION and SWITCH)',
  `"branches": ${BRANCHES_EXAMPLE}`,
  'Operators: equals, notEquals, contains, notContains, greaterThan, lessThan, isEmpty, isNotEmpty, isTrue, isFalse. CONDITION = exactly one "when" + one "else". SWITCH = one or more "when" cases + one "else" (the default).',
].join('\n');

/**
 * The map at the end puts "- " before each fact, so an entry has to stay on one line to remain one
 * item of the list.
 */
export const HOW_STEPS_WORK = [
  '# How steps work',
  ...[
    'The names of outputs begin with the "outputKey" of the step: DOCUMENT_CLASSIFY with "outputKey" "mailClass" publishes results.mailClass, an object, and results.mailClassCategory, the word to compare.',
    'Templates repeat a part for each row of a list, and leave parts out: {{#each results.databaseFetchRows}}{{ name }}{{/each}}, {{#if results.answer}}…{{else}}…{{/if}}. In HTML, write texts as {{ escapeHtml name }}.',
    'To run steps for each item of a list, give a FOREACH step "loopBody": [steps] beside its "inputs". These steps read {{ loop.item }}, as in {{ loop.item.email }}.',
    'SQL never holds {{ }}: write :name in it, and the value into "parameters". A list that grows from run to run belongs into a database table; files are written anew by each run.',
    'An e-mail that starts the run is {{ input.message }}; its parts are {{ input.params.email.from }}, {{ input.params.email.subject }} and {{ input.params.email.body }}. EMAIL_SEND without "to" and "subject" answers it.',
    'EMAIL_SEND with "bodyFormat" "markdown" knows headings, lists and links. Tables need "html".',
    'PDF_ANALYSIS without "pdfPath" reads the PDF that was attached to the run.',
    'Who has to approve something sees only the "message" of HUMAN_APPROVAL: put what it is about into it.',
    'BUILD_VERIFICATION repairs what fails by itself. With "maxRepairAttempts" "0" in its inputs and "continueOnFailure": true beside them it only tests, and later steps read results.buildOk.',
    'A workflow has no schedule and no trigger. Say in its description what should start it, as in "Needs a scheduled task: every Monday" or "Needs an e-mail trigger".',
  ].map((fact) => `- ${fact}`),
].join('\n');

/**
 * Filled while STEP_OUTPUTS is built, so it has to be declared before it.
 */
const explained = new Set<string>();

/** What each type publishes that a model is offered. The same words explain an output only once. */
export const STEP_OUTPUTS = [
  '# What the steps publish',
  ...STEP_TYPES.flatMap((type) => {
    // Types that are not offered to models, or that publish nothing, give an empty list, which
    // flatMap drops without leaving a blank line.
    const { forModels, contract } = STEPS[type];
    if (!forModels || contract.outputs.length === 0) return [];
    // Descriptions are compared as whole texts. If two outputs are both described as "The answer",
    // the first reads `results.a (string: The answer)` and the second only `results.b`, without
    // its kind.
    const outputs = contract.outputs.map(({ key, type: kind, description }) => {
      if (explained.has(description)) return `results.${key}`;
      explained.add(description);
      return `results.${key} (${kind}: ${description})`;
    });
    return [`- ${type}: ${outputs.join(', ')}`];
  }),
].join('\n');

/** The contracts of these steps name only what all of them take. */
export const DATABASE_INPUTS = [
  '# Inputs of database steps',
  ...STEP_TYPES.filter((type) => type.startsWith('DATABASE_')).map(
    (type) => `- ${type}: ${JSON.stringify(STEPS[type].forModels?.inputs)}`,
  ),
].join('\n');
