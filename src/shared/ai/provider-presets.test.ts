/*
 * Runs `isFree` on every preset's values and expects the ids of the free ones, in the order of the
 * table.
 */
import { expect, test } from 'vitest';

import { isFree, ProviderPresets } from '#shared/ai/provider-presets';

test('models on this computer are free, and those behind a proxy on it are not', () => {
  const free = ProviderPresets.filter(({ values }) => isFree(values)).map(({ id }) => id);
  expect(free).toEqual([
    'ollama-native',
    'lm-studio',
    'llama-cpp',
    'text-generation-webui',
    'vllm',
  ]);
});
