/*
 * Pins down how a model's capabilities are found: read from its name, from a catalogue category,
 * or from the list that the user approved for it. Further cases cover the order of a provider's
 * models, the clean-up of saved classifications and listed names, and whether a provider accepts
 * images. Each case passes plain values and compares the result, so none depends on another.
 */
import { expect, it } from 'vitest';

import {
  capabilitiesFromCatalogCategory,
  declaredCapabilitiesFromModelName,
  effectiveModelCapabilities,
  modelMatchesPurpose,
  normalizeModelClassifications,
  providerModelsDefaultFirst,
  summarizeCapabilities,
} from './model-capabilities';
import { normalizeProviderModels } from './model-names';
import { providerSupportsVision } from './vision';

// A token such as "vl" counts only without a letter or digit beside it: "qwen2.5-vl" has vision,
// but in "qwen2.5vl" the 5 stands right before it. An embedding hint drops "general" as well.
it.each([
  ['qwen2.5-coder:7b', ['general', 'coding']],
  ['codellama', ['general', 'coding']],
  ['llama3.2-vision', ['general', 'vision']],
  ['llava:13b', ['general', 'vision']],
  ['qwen2.5-vl', ['general', 'vision']],
  ['qwen2.5vl', ['general']],
  ['DeepSeek-R1:8b', ['general', 'reasoning']],
  ['o3-mini', ['general', 'reasoning']],
  ['gpt-4o', ['general']],
  ['nomic-embed-text', ['embedding']],
  ['mxbai-embed-large', ['embedding']],
  [' ', []],
])('reads what "%s" can do from its name', (model, capabilities) => {
  expect(declaredCapabilitiesFromModelName(model)).toEqual(capabilities);
});

it('reads what a model of the catalogue can do from its category', () => {
  expect(capabilitiesFromCatalogCategory('coder')).toEqual(['general', 'coding']);
  expect(capabilitiesFromCatalogCategory('embedding')).toEqual(['embedding']);
  expect(capabilitiesFromCatalogCategory('lightweight')).toEqual(['general']);
});

it('lets an approved list win over the name', () => {
  expect(effectiveModelCapabilities({ llava: ['coding'] }, 'llava')).toEqual(['coding']);
  // An empty list counts as no approval, so the name decides, but only on embedding and vision.
  // That is why "qwen2.5-coder" gets nothing below: coding has checks to pass.
  expect(effectiveModelCapabilities({ llava: [] }, 'llava')).toEqual(['vision']);
  expect(effectiveModelCapabilities({}, 'qwen2.5-coder')).toEqual([]);
  expect(modelMatchesPurpose({ a: ['reasoning'] }, 'a', 'automation')).toBe(true);
  expect(modelMatchesPurpose({}, 'nomic-embed-text', 'knowledge_retrieval')).toBe(false);
});

it.each([
  [' b ', ['a', 'b', 'c'], ['b', 'a', 'c']],
  ['gone', ['a', 'b'], ['a', 'b']],
  ['saved', [], ['saved']],
  [null, [], []],
])('puts the default model %j of %j first', (model, models, expected) => {
  expect(providerModelsDefaultFirst({ model, models })).toEqual(expected);
});

it('cleans a map of classifications', () => {
  const map = {
    ' a ': ['coding', 'flying', 'coding', 'general'],
    b: ['vision'],
    c: [],
    d: 'coding',
    ' ': ['coding'],
  };
  expect(normalizeModelClassifications(map)).toEqual({ a: ['coding', 'general'], b: ['vision'] });
  // Being allowed does not bring "c" in, since its list is empty; "a" is valid but not allowed.
  expect(normalizeModelClassifications(map, ['b', 'c'])).toEqual({ b: ['vision'] });
  expect(normalizeModelClassifications(['a'])).toEqual({});
});

it('sums up what was measured, the passed first', () => {
  expect(summarizeCapabilities([])).toBe('Not classified yet.');
  expect(
    summarizeCapabilities([
      { capability: 'reasoning', status: 'failed' },
      { capability: 'coding', status: 'declared' },
      { capability: 'general', status: 'verified' },
    ]),
  ).toBe('Chat (verified), Coding (declared), Reasoning (failed)');
});

it('keeps the Gemini models that answer with text', () => {
  // Without its prefix the first name equals the second, so one of them is left. "gemini-live"
  // falls to the words that rule out text, "text-bison" to its beginning.
  const listed = ['models/gemini-2.5-pro', 'gemini-2.5-pro', 'Models/gemini-live', 'text-bison'];
  expect(normalizeProviderModels('GEMINI', listed)).toEqual(['gemini-2.5-pro']);
  expect(normalizeProviderModels('OPENAI', listed)).toEqual(listed);
});

it.each([
  ['OPENAI', null, {}, true],
  ['OPENAI', 'gpt-3.5-turbo', {}, false],
  ['OLLAMA', 'llava', {}, true],
  ['OLLAMA', 'llava', { llava: ['general'] }, false],
  ['OLLAMA', 'llama3', { llama3: ['vision'] }, true],
  ['GROQ', 'llama3.2-90b-text', {}, true],
  ['MISTRAL', 'qwen-vl', {}, true],
] as const)('tells whether %s %s accepts images', (providerName, model, classifications, does) => {
  const provider = { providerName, model, modelClassifications: classifications };
  expect(providerSupportsVision(provider)).toBe(does);
});
