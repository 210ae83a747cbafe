/*
 * Takes one RunCheckpoint through saving, changing, closing and discarding, and after each stage
 * reads the state back as a later run would find it, from a temporary database.
 */
import { expect, test } from 'vitest';

import type { JsonRecord } from '#shared/workflow/json-value';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { taskRepo } from '../../database/repos/task-repo';
import { sampleContext } from '../../step-kit/step-context.fixture';
import { parseExecutionState } from './execution-checkpoint';
import { interruptedState, RunCheckpoint } from './run-checkpoint';

useTemporaryDatabase();

test('an interrupted run leaves its results as they last were, the large ones too', () => {
  taskRepo.create({ id: 'TK1', name: 'a', workflowId: 'WF1', status: 'EXECUTING' });
  const { bag, redact } = sampleContext({}, { secretsCache: { KEY: 'tok_1234' } });
  const results: JsonRecord = bag.results;
  const checkpoint = new RunCheckpoint('TK1', 1, bag, { redact });
  const kept = () => parseExecutionState(interruptedState('TK1') ?? null)?.results;
  expect(kept()).toBeUndefined();

  // Each text has 8 × 12 = 96 characters, so 300 rows come to 28,800, beyond the 20,000 from which
  // a result is stored by itself.
  const rows = Array.from({ length: 300 }, (_, id) => ({ id, text: 'tok_1234'.repeat(12) }));
  const rounds = [1, 2, 3].map((round) => ({ rows, round }));
  Object.assign(results, { rows, rounds, small: 1 });
  checkpoint.save();
  expect(kept()).toEqual({ rows, rounds, small: 1 });

  // The rounds still hold the old array, so they must come back whole although the result `rows`
  // no longer does.
  results.rows = 'Short by now';
  delete results.small;
  results.text = 'x'.repeat(30_000);
  checkpoint.save();
  expect(kept()).toEqual({ rows: 'Short by now', rounds, text: results.text });

  // From here `save` returns before it writes, so the text of 30,000 characters stays.
  checkpoint.close();
  results.text = 'Too late';
  checkpoint.save();
  expect(kept()?.text).toHaveLength(30_000);
  checkpoint.discard();
  expect(kept()).toBeUndefined();
});
