import { prompt, section } from './messages';
import { catalogueLines, compactLines } from './step-catalogue';

export const CLARIFY_PROMPT = (request: string) =>
  prompt(
    "You are preparing to build an automation workflow for Orvane from the user's request.\n" +
      "Identify the REQUIRED details that the workflow's steps will need, that the user did NOT provide and that cannot reasonably be inferred.",
    'Ask only for concrete inputs that a step needs to run, such as a Git repository URL, a target branch, an API endpoint URL, an auth token or header value, a Slack channel, an email recipient, or a file or PDF path. Do not ask vague, strategic or open-ended questions, and nothing that the request already states. Ask at most 6 questions. If the request is already complete, return an empty list.',
    'Each question "kind" is one of: "text", "textarea", "select" (provide "options" for select).',
    'Respond with ONLY this JSON (no prose, no markdown fences):\n' +
      '{ "questions": [ { "id": "repositoryUrl", "label": "GitHub repository URL", "hint": "Where the site will be published", "kind": "text", "required": true, "options": [] } ] }',
    section('User request', request),
  );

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
export const WORKFLOW_PROMPT = (request: string, details = '') =>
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
    section(
      'Branching shape (for CONDITION and SWITCH)',
      `"branches": ${BRANCHES_EXAMPLE}`,
      'Operators: equals, notEquals, contains, notContains, greaterThan, lessThan, isEmpty, isNotEmpty, isTrue, isFalse. CONDITION = exactly one "when" + one "else". SWITCH = one or more "when" cases + one "else" (the default).',
    ),
    section(
      'Output format (respond with ONLY this JSON, no prose, no markdown fences)',
      '{ "name": "Short workflow name", "description": "1 sentence", "steps": [ { "type": "...", "name": "Readable step name", "description": "", "inputs": { ... }, "branches": [ ... ] } ] }',
    ),
    section('Rules', ...RULES.map((rule) => `- ${rule}`)),
    ...(details
      ? [section('Known details (use these EXACT values in the relevant step inputs)', details)]
      : []),
    section('User request', request),
  );
