/*
 * Pins down how loosely written step inputs are read and which of them validation refuses. The
 * tables favour blanks, templates, stray spaces and out-of-range numbers.
 */
import { expect, test } from 'vitest';

import {
  clampTopK,
  parseKnowledgeIds,
  resolveRetrievalMode,
  validateCleanKnowledgeStep,
  validateRagAnswerStep,
} from '#shared/steps/knowledge/rag-step-config';

// An unknown mode counts as no choice, and a blank context as none, hence 'library'.
test.each([
  [{}, 'library'],
  [{ context: '{{ results.x }}' }, 'provided'],
  [{ context: 'x', retrievalMode: ' Selected ' }, 'selected'],
  [{ context: ' ', retrievalMode: 'other' }, 'library'],
])('%j answers from: %s', (inputs, mode) => expect(resolveRetrievalMode(inputs)).toBe(mode));

// '[a, b]' is not valid JSON, so it is split at the comma and keeps its brackets.
test.each([
  [' ["a ", "", "b"]', ['a', 'b']],
  [
    ['a', null, ' b'],
    ['a', 'b'],
  ],
  ['a, b\nc', ['a', 'b', 'c']],
  ['[a, b]', ['[a', 'b]']],
  [null, []],
])('%j names the ids %j', (raw, ids) => expect(parseKnowledgeIds(raw)).toEqual(ids));

// Blank text takes the default 5; read as a number it would be 0 and end up as 1.
test.each([
  [' ', 5],
  ['many', 5],
  [7.9, 7],
  ['100', 25],
  [-3, 1],
])('%j chunks become %j', (value, count) => expect(clampTopK(value)).toBe(count));

// The same topK of 30 is a fault when searching but is ignored for 'provided'.
test.each([
  [{ query: 'q', topK: '12.5' }, []],
  [{ query: 'q', topK: '{{ n }}' }, []],
  [{ retrievalMode: 'selected', topK: 30 }, ['query', 'knowledgeIds', 'topK']],
  [{ query: 'q', retrievalMode: 'provided', topK: 30 }, ['context']],
])('an answer from %j has faults in %j', (inputs, keys) => {
  expect(validateRagAnswerStep(inputs).map((issue) => issue.key)).toEqual(keys);
});

test.each([
  [{}, false],
  [{ source: 'Any', olderThanDays: 0, tags: ' ' }, false],
  [{ source: ' ' }, false],
  [{ olderThanDays: '{{ days }}' }, false],
  [{ olderThanDays: '30' }, true],
  [{ source: 'file' }, true],
])('a cleanup of %j has a scope: %j', (inputs, scoped) => {
  expect(validateCleanKnowledgeStep(inputs)).toHaveLength(scoped ? 0 : 1);
});
