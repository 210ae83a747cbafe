/*
 * Covers the way of a team from text to roles and back, and what storing it does to the rest of
 * the step. Reading must cope with JSON, plain lines and text that is neither; writing must give
 * JSON that reads back as the same kind of list. The last tests follow the choice of agents and
 * the limit on how many work at once.
 */
import { produce } from 'immer';
import { expect, it } from 'vitest';

import { blankStep } from '../../editing/step-inputs';
import { parseRoles, serialiseRoles, storeRoles } from './team-roles';

const role = { name: 'Critic', instructions: 'look for gaps' };
const agents = ['a1', 'a2', 'a3'].map((id) => ({ id, label: id }));

// Only the first colon of a line ends the name, and a bar that starts no setting stays in the
// instructions. Of 15 roles, 12 are kept.
it.each<[string, string, object[]]>([
  ['nothing', '', []],
  ['broken JSON', '[{"name":', []],
  ['a template', '{{ results.team }}', []],
  [
    'lines, one of them without a colon',
    'Critic: look for gaps\r\nnobody\nEditor: keep it short: one page',
    [role, { name: 'Editor', instructions: 'keep it short: one page' }],
  ],
  [
    'a line with settings',
    'Critic: look | for gaps | Model = m1 | agentId = a1',
    [{ name: 'Critic', instructions: 'look | for gaps', model: 'm1', providerId: 'a1' }],
  ],
  [
    'a list in which some say too little',
    JSON.stringify([
      { name: 'Idle' },
      5,
      { name: ' Critic ', prompt: 'look for gaps', agentId: '' },
    ]),
    [role],
  ],
  ['a list by other names', '[{"role":"Critic","description":"look for gaps"}]', [role]],
  ['a long list', JSON.stringify(Array(15).fill(role)), Array(12).fill(role)],
])('reads a team from %s', (_, text, expected) => {
  // `toEqual` ignores fields that are undefined, so the expected roles can leave out an agent or
  // model that was not given.
  expect(parseRoles(text)).toEqual(expected);
});

it('writes only what can be read again', () => {
  // The first role loses its colon, which would end the name in the form with lines, and its empty
  // model. The second says nothing and is dropped, while the third lacks only a name and gets the
  // stock one.
  const written = serialiseRoles([
    { name: 'QA: final', instructions: ' check\nfacts ', model: '' },
    { name: '', instructions: ' ' },
    { name: ' ', instructions: 'help' },
  ]);
  expect(JSON.parse(written)).toEqual([
    { name: 'QA - final', instructions: 'check\nfacts' },
    { name: 'Specialist', instructions: 'help' },
  ]);
});

// Without an own agent the roles take a1 and a2 in turn. " a3 " matches once trimmed and goes to
// both, and a missing mode counts as parallel. "gone" is not among the agents, so turns apply
// again, and a sequential team keeps its concurrency.
it.each([
  { own: undefined, mode: 'parallel', given: ['a1', 'a2'], concurrency: '2' },
  { own: ' a3 ', mode: undefined, given: ['a3', 'a3'], concurrency: '2' },
  { own: 'gone', mode: 'sequential', given: ['a1', 'a2'], concurrency: 'as it was' },
])('gives every role an agent: $own, $mode', ({ own, mode, given, concurrency }) => {
  const before = {
    ...blankStep('SWARM_ORCHESTRATION'),
    inputs: { task: 'Decide', mode, maxConcurrency: 'as it was' },
    metadata: { providerId: own, model: 'm1', note: 'kept' },
  };
  const { inputs, metadata } = produce(before, (step) => storeRoles(step, [role, role], agents));
  // `Object` loosens the type, as the inputs of `before` declare no `agents`.
  expect(parseRoles(String(Object(inputs).agents)).map(({ providerId }) => providerId)).toEqual(
    given,
  );
  expect(inputs).toMatchObject({ task: 'Decide', maxConcurrency: concurrency });
  // The step's own agent and model go, since each role now names its agent. Other metadata stays.
  expect(metadata).toEqual({ note: 'kept' });
});

it('lets at most six agents work at the same time', () => {
  const step = blankStep('SWARM_ORCHESTRATION');
  // Eight roles are cut to six, and the number is stored as text.
  storeRoles(step, Array(8).fill(role), agents);
  expect(step.inputs['maxConcurrency']).toBe('6');
});
