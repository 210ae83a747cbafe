/*
 * Checks how the inputs of a step are read as a source and as rows, and that a sequence of edits
 * leaves the expected primary row. The functions write into the object that they are given, so the
 * tests build their own inputs and look at them afterwards.
 */
import type { JsonRecord } from '#shared/workflow/json-value';

import {
  addRepository,
  chooseSourceMode,
  editRepository,
  makePrimary,
  removeRepository,
  repositoriesOf,
  sourceModeOf,
} from './repositories';

const OLD = { repositoryUrl: 'u' };

// Words are compared exactly: "Variable" with a capital is unknown and falls back to the trigger.
it.each([
  [{}, 'trigger'],
  [OLD, 'configured'],
  [{ sourceMode: 'Variable' }, 'trigger'],
  [{ sourceMode: 'variable' }, 'variable'],
])('reads the source of %o as %s', (inputs, mode) => {
  expect(sourceModeOf(inputs)).toBe(mode);
});

it('takes an older step over into the list when its repository is edited', () => {
  // A copy, because the edit deletes `repositoryUrl` from the object it gets.
  const inputs: JsonRecord = { ...OLD };
  editRepository(inputs, 0, { name: 'app' });
  expect(inputs).toEqual({ repositories: [{ url: 'u', name: 'app', branch: '', primary: true }] });
});

it('keeps one repository primary', () => {
  const inputs: JsonRecord = {};
  const primaries = () => repositoriesOf(inputs).map(({ primary }) => primary);
  chooseSourceMode(inputs, 'configured');
  // The second choice finds a row already there and must not add another.
  chooseSourceMode(inputs, 'configured');
  expect(primaries()).toEqual([true]);
  addRepository(inputs);
  expect(primaries()).toEqual([true, false]);
  makePrimary(inputs, 1);
  expect(primaries()).toEqual([false, true]);
  removeRepository(inputs, 1);
  expect(primaries()).toEqual([true]);
  removeRepository(inputs, 0);
  expect(inputs['repositories']).toEqual([]);
});
