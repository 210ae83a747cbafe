// What the trial model answers when it is asked to write a skill, or to write or change a workflow. A
// request with the word "malformed" gets the mistakes that real models make; one with "ask me" gets
// questions first.

const json = (value: unknown) => JSON.stringify(value, null, 2);

const WORKFLOW = {
  name: 'Summarize and tell',
  description: 'Summarizes what comes in and tells the result.',
  steps: [
    {
      type: 'AI_TRANSFORM',
      name: 'Summarize',
      inputs: { prompt: 'Summarize: {{ input.message }}', outputKey: 'aiResult' },
    },
    {
      type: 'NOTIFICATION',
      name: 'Tell',
      inputs: { channels: ['toast'], title: 'Summary', message: '{{ results.aiResult }}' },
    },
  ],
};

/** No trial can be run with so many pages, which only a model can know how to mend. */
const IMPOSSIBLE = { maxPages: 99 };

const MALFORMED = {
  workflow: {
    executionMode: 'one by one',
    timeoutMinutes: 'long',
    steps: [
      {
        id: 'sum.up',
        type: 'AI step',
        inputs: { prompt: 'Summarize: {{ input.message }}', ...IMPOSSIBLE },
        dependsOn: ['sum.up', 'nobody'],
      },
      { id: 'sum.up', type: 'Teleport', name: 'Beam' },
      { type: 'send notification', inputs: { message: '{{ results.summary.text }}' } },
    ],
  },
};

const QUESTIONS = [
  { id: 'Who reads it?', label: 'Who reads the summary?', placeholder: 'The sales team' },
  { label: 'How long may it be?', kind: 'select', options: ['A line', 'A page'], required: false },
];

const SKILL = {
  name: 'trial-skill',
  description: 'Shows what a drafted skill looks like. Use it to try skills.',
  instructions:
    '## When to use\nIn a trial.\n\n## Instructions\n1. Say hello.\n\n## Examples\nHello.',
};

interface WrittenWorkflow {
  readonly steps: readonly { readonly inputs: object }[];
}

/** Adds a step that logs the request. */
function change(workflow: string, request: string): string {
  const { steps }: WrittenWorkflow = JSON.parse(workflow);
  const isMalformed = /malformed/i.test(request);
  const added = {
    type: isMalformed ? 'AI step' : 'LOG_OUTPUT',
    name: `Log ${steps.length + 1}`,
    inputs: { message: request, ...(isMalformed && IMPOSSIBLE) },
  };
  return `Here it is:\n\`\`\`json\n${json({ steps: [...steps, added] })}\n\`\`\``;
}

function mend(workflow: string): string {
  const { steps }: WrittenWorkflow = JSON.parse(workflow);
  return json({
    steps: steps.map((step) => ({ ...step, inputs: { ...step.inputs, maxPages: undefined } })),
  });
}

export const DRAFTING_RULES: readonly (readonly [
  lastMessage: RegExp,
  answer: (parts: readonly string[]) => string,
])[] = [
  [/^You design automation workflows[^]*malformed/i, () => `Sure!\n${json(MALFORMED)}\nEnjoy.`],
  [/^You design automation workflows/, () => json(WORKFLOW)],
  [/^Write a skill for this need:/, () => json(SKILL)],
  [/"questions": \[[^]*ask me/i, () => json({ questions: QUESTIONS })],
  [
    /^# Current workflow JSON\n([^]+?\n\})\n[^]*# Requested update\n([^]*)/,
    ([workflow = '', request = '']) => change(workflow, request),
  ],
  [/^# Candidate workflow JSON\n([^]+?\n\})\n/, ([workflow = '']) => mend(workflow)],
];
