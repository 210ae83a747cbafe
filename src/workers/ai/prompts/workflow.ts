/*
 * Builds the two prompts that turn a user's request into a workflow. The first asks the model for
 * the details that are missing, as a list of questions; the answers to these come back as
 * `details` for the second, which asks for the workflow itself. The second gives the step
 * catalogue first, then short examples, variables, output format and rules, and says that the
 * catalogue wins over the examples. Surroundings and details are left out with their headings when
 * empty, so no blank section appears. In both prompts the user's request comes last, after all
 * instructions.
 */
import {
  BRANCHING_SHAPE,
  HOW_STEPS_WORK,
  STEP_OUTPUTS,
} from '#shared/workflow/drafting/draft-guidance';

import { prompt, section } from './messages';
import { catalogueLines, compactLines } from './step-catalogue';

/** `surroundings` is what the user has, in sections of its own. */
export const CLARIFY_PROMPT = (request: string, surroundings = '') =>
  prompt(
    "You are preparing to build an automation workflow for Orvane from the user's request.\n" +
      "Identify the REQUIRED details that the workflow's steps will need, that the user did NOT provide and that cannot reasonably be inferred.",
    'Ask only for concrete inputs that a step needs to run, such as a Git repository URL, a target branch, an API endpoint URL, an auth token or header value, a Slack channel, an email recipient, or a file or PDF path. Do not ask vague, strategic or open-ended questions, and nothing that the request already states. Ask at most 6 questions. If the request is already complete, return an empty list.',
    'Each question "kind" is one of: "text", "textarea", "select" (provide "options" for select).',
    'Respond with ONLY this JSON (no prose, no markdown fences):\n' +
      '{ "questions": [ { "id": "repositoryUrl", "label": "GitHub repository URL", "hint": "Where the site will be published", "kind": "text", "required": true, "options": [] } ] }',
    ...(surroundings ? [surroundings] : []),
    section('User request', request),
  );

/**
 * Each entry becomes one line of the Rules section. `WORKFLOW_PROMPT` adds the dash, so an entry
 * needs none and should stay on one line. The step types are plain text here, which the type
 * checker does not compare with `StepType`: a renamed type has to be changed by hand, or the rules
 * would recommend a name that the catalogue does not list. Result keys must differ because later
 * steps read outputs by key: with "analysis" and "analysis2", {{ results.analysis }} points to
 * exactly one step. The chains marked "prefer" are suggestions, and the last rule keeps them from
 * filling a small request with needless steps.
 */
const RULES = [
  'Use only the allowed type values, spelled exactly.',
  'Order the steps logically; later steps may reference earlier outputs through {{ }}.',
  'Only CONDITION and SWITCH may have "branches"; all other steps use "inputs".',
  'Result keys are unique: give two steps of one type different result keys, such as "analysis" and "analysis2".',
  'For a code change prefer REPOSITORY_CLONE -> AGENTIC_CODING -> BUILD_VERIFICATION -> GIT_PUSH -> NOTIFICATION. Add SECURITY_SCAN when requested. Add GITHUB_PAGES_DEPLOY after GIT_PUSH only when the user asks to publish or deploy a static website to GitHub Pages.',
  'For a document or report prefer AI_TRANSFORM or DATA_MAPPING -> TEMPLATE_RENDER -> DOCUMENT_EXPORT if a file is needed -> NOTIFICATION.',
  'For knowledge answers prefer KNOWLEDGE_INGEST (when files are supplied) -> KNOWLEDGE_QUERY -> RAG_GENERATE -> CHANNEL_REPLY or NOTIFICATION.',
  'For document intake prefer DOCUMENT_CLASSIFY -> STRUCTURED_EXTRACT -> DATA_VALIDATE -> TABLE_TRANSFORM or TEMPLATE_RENDER -> DOCUMENT_EXPORT or EMAIL_SEND or NOTIFICATION.',
  'For an API prefer HTTP_REQUEST -> DATA_MAPPING or AI_TRANSFORM -> TEMPLATE_RENDER or NOTIFICATION.',
  'For approval gates, put HUMAN_APPROVAL before the risky action.',
  'Keep it focused: include just the steps the request needs.',
];

/** `details` are the user's answers to the questions, one a line. */
export const WORKFLOW_PROMPT = (request: string, details = '', surroundings = '') =>
  prompt(
    'You design automation workflows for the Orvane platform.',
    section(
      'Authoritative Orvane workflow step catalogue',
      'Use ONLY these type values, spelled exactly. Include only the steps that are useful for the user request.',
      ...catalogueLines,
    ),
    section(
      'Legacy compact examples (non-authoritative; the catalogue above wins)',
      ...compactLines,
    ),
    section(
      'Variables (reference via {{ }} in any value)',
      '{{ input.message }}, {{ input.files }}, {{ input.image }}, {{ input.params }}, {{ task.name }}, {{ task.prompt }}, {{ settings.maxContextTokens }}, and any earlier step output such as {{ results.analysis }} or {{ results.httpResponse }}.',
    ),
    BRANCHING_SHAPE,
    section(
      'Output format (respond with ONLY this JSON, no prose, no markdown fences)',
      '{ "name": "Short workflow name", "description": "1 sentence", "steps": [ { "type": "...", "name": "Readable step name", "description": "", "inputs": { ... }, "branches": [ ... ] } ] }',
    ),
    section('Rules', ...RULES.map((rule) => `- ${rule}`)),
    STEP_OUTPUTS,
    HOW_STEPS_WORK,
    ...(surroundings ? [surroundings] : []),
    ...(details
      ? [section('Known details (use these EXACT values in the relevant step inputs)', details)]
      : []),
    section('User request', request),
  );
