/*
 * Tests the schema and the validation of whole workflows, from a single field up to rules across
 * steps. The first tests cover defaults and faults tied to one place in the document. The next
 * ones feed in extreme documents, very deep, very large or full of cycles, and expect a short
 * answer in reasonable time. The last ones compare the messages about dependencies, lanes, ids and
 * numbering. Most tests build their steps with the shared samples and change only what the case is
 * about.
 */
import { describe, expect, test } from 'vitest';

import type { WorkflowDefinition, WorkflowStep } from '#shared/workflow/definition';
import { sampleStep as step, sampleWorkflow } from '#shared/workflow/samples';
import { validateWorkflow, workflowSchema } from '#shared/workflow/workflow-schema';
import { MAX_WORKFLOW_STEPS } from '#shared/workflow/workflow-size';

/**
 * Gives only the texts, in the order in which validation reports them. Fields in `more` override
 * the sample workflow, and that includes `steps`.
 */
const messages = (steps: WorkflowStep[], more?: Partial<WorkflowDefinition>) =>
  validateWorkflow(sampleWorkflow(steps, more)).errors.map((error) => error.message);

/**
 * Holds little more than a document needs, with a few oddities on purpose: spaces around the id, a
 * leading zero in the version, the unknown field `tags` on the step, and an input that is a number
 * under a free name.
 */
const minimal = {
  id: ' w ',
  name: 'W',
  schemaVersion: '1.0.0',
  workflowVersion: '01.2.3',
  steps: [{ id: 'a', name: 'A', order: 1, type: 'DELAY', tags: ['x'], inputs: { free: 1 } }],
};

test('a document is completed with defaults, trimmed, and freed of unknown fields', () => {
  // `tags` is added at the top level as well, so the removal of unknown fields is tested on the
  // workflow and on its step.
  const parsed = workflowSchema.parse({ ...minimal, tags: ['x'] });
  expect(parsed).toMatchObject({
    id: 'w',
    description: '',
    category: 'General',
    maxRetries: 3,
    executionMode: 'SEQUENTIAL',
    timeoutMinutes: 120,
    notifications: { onStart: false, onSuccess: true, onFailure: true, channels: [] },
    contract: { inputs: [], outputs: [] },
    variables: {},
  });
  // The creation time is filled in during parsing, so only its form can be tested: an ISO time in
  // UTC with milliseconds.
  expect(parsed.createdAt).toMatch(/^\d{4}-\d\d-\d\dT.*\.\d{3}Z$/);
  // The whole step is compared, so a `tags` field that survived would fail here. `inputs` is left
  // open: its unknown key `free` stays, and so does the number in it.
  expect(parsed.steps).toEqual([
    {
      id: 'a',
      name: 'A',
      description: '',
      order: 1,
      enabled: true,
      type: 'DELAY',
      timeoutSeconds: 300,
      continueOnFailure: false,
      inputs: { free: 1 },
      outputs: {},
      metadata: {},
    },
  ]);
  // Compares the lists of keys in order, so a field that is left over, missing or moved shows up.
  expect(Object.keys(parsed)).toEqual(Object.keys(sampleWorkflow([])));
});

// Each row names a flawed document and its complete list of faults, as pairs of dotted path and
// message. A text has to match in full, while a pattern needs to match only a part, which keeps a
// row independent of the exact wording. Numbers in a path are positions:
// "steps.0.branches.0.steps.0.name" is the name of the first step in the first lane of the first
// step.
test.each([
  ['nothing at all', null, [['', 'The workflow must be an object, not empty.']]],
  ['no steps', { ...minimal, steps: [] }, [['steps', 'A workflow requires at least one step']]],
  [
    'another format version',
    { ...minimal, schemaVersion: '1.0.1' },
    [['schemaVersion', /1\.0\.0/]],
  ],
  [
    'a version with a suffix',
    { ...minimal, workflowVersion: '1.2.3-beta' },
    [['workflowVersion', 'workflowVersion must be semantic (Major.Minor.Patch)']],
  ],
  [
    'a null',
    { ...minimal, category: null },
    [['category', 'The category of the workflow must be a text, not empty.']],
  ],
  [
    'an unknown type of step',
    { ...minimal, steps: [{ ...minimal.steps[0], type: 'HTTP_CALL' }] },
    [['steps.0.type', 'Step "A" has the unknown type "HTTP_CALL". Did you mean "HTTP_REQUEST"?']],
  ],
  [
    'a step without a name, in a lane',
    {
      ...minimal,
      steps: [
        {
          ...minimal.steps[0],
          branches: [{ id: 'x', steps: [{ id: 'b', order: 1, type: 'DELAY' }] }],
        },
      ],
    },
    [['steps.0.branches.0.steps.0.name', 'Step "b" has no name.']],
  ],
  ['a number out of range', { ...minimal, maxRetries: 21 }, [['maxRetries', /20/]]],
  ['a fraction', { ...minimal, timeoutMinutes: 1.5 }, [['timeoutMinutes', /whole number/]]],
  ['a list of variables', { ...minimal, variables: [] }, [['variables', /expected an object/]]],
  [
    'a variable that reaches into the prototype',
    { ...minimal, variables: JSON.parse('{"__proto__": 1}') },
    [['variables.__proto__', /must be a safe identifier/]],
  ],
  [
    'a model that is no text',
    { ...minimal, steps: [{ ...minimal.steps[0], metadata: { model: '  ', providerId: 'a\tb' } }] },
    [
      ['steps.0.metadata.providerId', 'Step providerId must be at most 200 printable characters.'],
      ['steps.0.metadata.model', 'Step model must be a non-empty string.'],
    ],
  ],
])('%s is refused at its place', (_, document, issues) => {
  const { valid, errors } = validateWorkflow(document);
  expect(valid).toBe(false);
  // The whole list is compared, so an extra fault fails the test just as a missing one does.
  expect(errors).toEqual(
    issues.map(([path, message]) => ({
      path,
      message: message instanceof RegExp ? expect.stringMatching(message) : message,
    })),
  );
});

test('rules across steps run beside faults of range, form and whole numbers, not beside missing fields', () => {
  // The repeated id is a fault that only a rule across steps can find, so it shows whether those
  // rules ran.
  const twins = [step('a', 'DELAY'), step('a', 'DELAY')];
  const flawed = { ...sampleWorkflow(twins), workflowVersion: '1', timeoutMinutes: 0.5 };
  const found = validateWorkflow(flawed).errors.map((error) => error.path);
  // 0.5 minutes is listed twice, once for the fraction and once for the range. The entry for
  // `steps` comes from the repeated id and shows that these faults did not hold the later rules
  // back.
  expect(found).toEqual(['workflowVersion', 'timeoutMinutes', 'timeoutMinutes', 'steps']);

  // Takes `type` out of the step. Both copies still share the id "a", yet only the missing types
  // are reported, so the rules across steps did not run.
  const { type: _, ...untyped } = step('a', 'DELAY');
  const { errors } = validateWorkflow({ ...sampleWorkflow(twins), steps: [untyped, untyped] });
  expect(errors.map((error) => error.path)).toEqual(['steps.0.type', 'steps.1.type']);
});

test('a fault that repeats is told twice, and no message is endless', () => {
  // With the order 2 everywhere, only the second position is right, which leaves 1,999 equal
  // faults. The steps go in as an override, so that they keep these orders.
  const steps = Array.from({ length: 2000 }, (_, index) =>
    step(`s${index}`, 'DELAY', {}, { order: 2 }),
  );
  const { errors } = validateWorkflow(sampleWorkflow([], { steps }));
  // Two of the equal messages remain, the same number that a short list with two wrong positions
  // gives.
  expect(errors).toHaveLength(2);
  // The message lists the first 50 orders and an ellipsis, so it stays a little over 200
  // characters instead of naming 2,000 numbers.
  expect(errors[0]?.message.length).toBeLessThan(300);
});

test('a document of any depth is answered, never thrown at the caller', () => {
  let steps: unknown[] = [step('deepest', 'DELAY')];
  // Builds the nest from the inside out with a loop, so the test itself needs no recursion. Each
  // round wraps the steps so far in one more loop step.
  for (let level = 0; level < 20_000; level++) {
    steps = [{ ...step(`s${level}`, 'LOOP_STEPS', { source: 'x' }), loopBody: steps }];
  }
  // One fault at the root is expected. An exception, such as a call stack that overflows, would
  // fail the test.
  expect(validateWorkflow({ ...minimal, steps })).toEqual({
    valid: false,
    errors: [{ path: '', message: expect.stringContaining('nested too deeply') }],
  });
});

test('a document that is too large is refused before its steps are looked at', () => {
  // The lane alone reaches the limit, and the step around it makes one too many. The entries are
  // null and would each be a fault of their own, so a single message proves that the count came
  // first.
  const lane = { steps: Array.from({ length: MAX_WORKFLOW_STEPS }, () => null) };
  expect(validateWorkflow({ ...minimal, steps: [{ branches: [lane] }] })).toEqual({
    valid: false,
    errors: [{ path: '', message: expect.stringContaining('at most 5000 steps') }],
  });
});

test('steps that all wait for each other are refused without listing every cycle', () => {
  // Each of the 200 steps waits for the 199 others. The pairs alone make 19,900 cycles and longer
  // ones add vastly more, so the search has to stop early; 100 messages are expected.
  const ids = Array.from({ length: 200 }, (_, index) => `s${index}`);
  const steps = ids.map((id) =>
    step(id, 'DELAY', {}, { dependsOn: ids.filter((other) => other !== id) }),
  );
  expect(messages(steps, { executionMode: 'DAG' })).toHaveLength(100);
});

test('a long chain whose steps also wait for the step before does not take long', () => {
  // Each step waits for both its neighbours: s5 for s4 and s6. For s0, Math.abs turns -1 into 1,
  // so it names s1 twice rather than an unknown id. That gives 3,999 cycles of two steps in one
  // long chain, and again 100 are told.
  const steps = Array.from({ length: 4000 }, (_, index) =>
    step(`s${index}`, 'DELAY', {}, { dependsOn: [`s${Math.abs(index - 1)}`, `s${index + 1}`] }),
  );
  // Waits for nothing, but has to exist, because s3999 depends on it.
  const end = step('s4000', 'DELAY');
  const before = process.threadCpuUsage();
  expect(messages([...steps, end], { executionMode: 'DAG' })).toHaveLength(100);
  // The time is in microseconds, so the limit is 4 seconds. It counts the computing time of this
  // thread, which depends less on other load than the time on the clock.
  expect(process.threadCpuUsage(before).user).toBeLessThan(4_000_000);
});

test('a graph with a cycle, a repeated id and a result that comes too late names all of them', () => {
  // `analyse` and `report` wait for each other, while `report` reads a result of `table` without
  // depending on it.
  const analyse = step('analyse', 'AI_PROMPT_ANALYSIS', {}, { dependsOn: ['report'] });
  const report = step('report', 'AI_TRANSFORM', { prompt: '{{ results.table.rows }}' });
  const table = step('table', 'TABLE_TRANSFORM', { source: 'results.analysis' });
  const broken = [
    analyse,
    { ...report, dependsOn: ['analyse'] },
    table,
    { ...table, name: 'twin' },
  ];

  // Only these three messages matter here; others may stand beside them and in any order.
  expect(messages(broken, { executionMode: 'DAG' })).toEqual(
    expect.arrayContaining([
      'Duplicate step id: table',
      'Dependency cycle detected: analyse -> report -> analyse',
      'Step "report" references {{ results.table.rows }} in input "prompt", but producing step "table" is not in its dependsOn chain.',
    ]),
  );

  // Now `table` waits for `analyse` and `report` for `table`. The list still has `report` before
  // `table`, which is fine in a graph: the dependencies count, not the places.
  const mended = [
    { ...analyse, dependsOn: [] },
    { ...report, dependsOn: ['table'] },
    { ...table, dependsOn: ['analyse'] },
  ];
  expect(validateWorkflow(sampleWorkflow(mended, { executionMode: 'DAG' }))).toEqual({
    valid: true,
    errors: [],
  });
});

describe('structure', () => {
  const delay = (id: string, more?: Partial<WorkflowStep>) => step(id, 'DELAY', {}, more);
  // The id is the kind, so two "else" lanes share an id; the case with two error lanes expects no
  // message about that.
  const lane = (kind: 'when' | 'else', ...steps: WorkflowStep[]) => ({
    id: kind,
    label: '',
    kind,
    steps,
  });
  const numbering = (orders: string) =>
    `Top-level step ordering must be sequential starting at 1 (got ${orders})`;

  // The messages are compared in full and in order, so a change in the order of the rules shows up
  // here. A step that waits for itself is told twice, with and without a final period, because two
  // rules find it; in a graph it is a cycle as well. An id used three times gives two messages,
  // and so does the numbering 1, 3, 4. Where the order matters, `more.steps` replaces the steps of
  // the row, so the single step "a" there plays no part.
  test.each<[string, WorkflowStep[], Partial<WorkflowDefinition>, string[]]>([
    [
      'a step that waits for itself',
      [delay('a', { dependsOn: ['a'] })],
      {},
      ['Step "a" cannot depend on itself.', 'Step "a" cannot depend on itself'],
    ],
    [
      'the same in a graph',
      [delay('a', { dependsOn: ['a'] })],
      { executionMode: 'DAG' },
      [
        'Step "a" cannot depend on itself.',
        'Step "a" cannot depend on itself',
        'Dependency cycle detected: a -> a',
      ],
    ],
    [
      'an unknown dependency',
      [delay('a', { dependsOn: ['gone'] })],
      {},
      [
        'Step "a" depends on unknown or nested step id "gone". Dependencies are supported only between top-level steps.',
        'Step "a" depends on unknown step id: gone',
      ],
    ],
    [
      'a later dependency in a sequence',
      [delay('a', { dependsOn: ['b'] }), delay('b')],
      {},
      [
        'Step "a" depends on later step id "b". In SEQUENTIAL mode, dependencies must point to earlier steps.',
      ],
    ],
    [
      'a later dependency in a graph',
      [delay('a', { dependsOn: ['b'] }), delay('b')],
      { executionMode: 'DAG' },
      [],
    ],
    [
      'two cycles through one step',
      [
        delay('a', { dependsOn: ['b', 'c'] }),
        delay('b', { dependsOn: ['a'] }),
        delay('c', { dependsOn: ['a'] }),
      ],
      { executionMode: 'PARALLEL' },
      ['Dependency cycle detected: a -> b -> a', 'Dependency cycle detected: a -> c -> a'],
    ],
    [
      'dependencies of and on nested steps',
      [
        step(
          'if',
          'CONDITION',
          {},
          { branches: [lane('when', delay('in', { dependsOn: ['b'] }))] },
        ),
        delay('b', { dependsOn: ['in'] }),
      ],
      { executionMode: 'DAG' },
      [
        'Step "b" depends on unknown or nested step id "in". Dependencies are supported only between top-level steps.',
        'Step "in" declares dependsOn inside a branch lane or loop body, but those steps are executed sequentially.',
        'Step "b" depends on nested step id "in". PARALLEL/DAG dependencies are supported only between top-level steps.',
      ],
    ],
    [
      'one id three times, also nested',
      [
        delay('a'),
        step('if', 'CONDITION', {}, { branches: [lane('when', delay('a'))] }),
        delay('a'),
      ],
      {},
      ['Duplicate step id: a', 'Duplicate step id: a'],
    ],
    [
      'a handler with two error lanes',
      [step('try', 'ERROR_HANDLER', {}, { branches: [lane('else'), lane('else')] })],
      {},
      [
        'Control step "try" has 2 else branches; only one is allowed.',
        'Try / On Error step "try" requires exactly one Try lane and one On Error lane.',
      ],
    ],
    [
      'a gap in the numbering',
      [delay('a')],
      { steps: [1, 3, 4].map((order) => delay(`s${order}`, { order })) },
      [numbering('1, 3, 4'), numbering('1, 3, 4')],
    ],
    [
      'steps listed backwards',
      [delay('a')],
      { steps: [2, 1].map((order) => delay(`s${order}`, { order })) },
      [],
    ],
    [
      'an unsupported mode and a repeated contract key',
      [delay('a')],
      {
        executionMode: 'CONDITIONAL',
        contract: {
          inputs: ['x', 'x'].map((key) => ({ key, type: 'any', required: false, description: '' })),
          outputs: [],
        },
      },
      [
        'Workflow contract has duplicate inputs keys.',
        'CONDITIONAL execution mode is not yet supported. Use CONDITION/SWITCH steps inside a SEQUENTIAL workflow to achieve branching.',
      ],
    ],
  ])('%s', (_, steps, more, expected) => expect(messages(steps, more)).toEqual(expected));
});
