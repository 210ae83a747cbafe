/*
 * Stores providers in a temporary database and checks who gets asked, in which order and with
 * which models. Before each test `a` has three models with `m2` selected, `b` is the default, `c`
 * has one model and `empty` has none; the tests then change rows and resolve again. `modelsFor`
 * turns each entry into text such as `a m2 of m1,m2,m3`, so one comparison covers order, selected
 * model and model list.
 */
import { beforeEach, expect, it } from 'vitest';

import type { AgentPurpose, ModelClassifications } from '#shared/records/provider';

import { useTemporaryDatabase } from '../database/database.fixture';
import { providerRepo } from '../database/repos/provider-repo';
import { assertAgentConfigured } from './agent-configured';
import { resolveGenerationProviders } from './generation-providers';
import { providerService } from './provider-service';

useTemporaryDatabase();

/**
 * The second model is selected where there is one, so a result that merely took the first model of
 * `a` would show `m1` instead of `m2`.
 */
const store = (id: string, models: readonly string[], classified: ModelClassifications = {}) =>
  providerRepo.upsert({
    id,
    providerName: 'OPENAI',
    baseUrl: 'https://ai.test/v1',
    models,
    model: models[1] ?? models[0],
    modelClassifications: classified,
  });

beforeEach(() => {
  store('a', ['m1', 'm2', 'm3']);
  store('b', ['m1']);
  store('c', ['m1']);
  store('empty', []);
  providerRepo.setActive('b');
});

const modelsFor = (purpose: AgentPurpose, preferred?: string) =>
  providerService
    .resolveForPurpose(purpose, preferred)
    .map(({ id, model, models }) => `${id} ${model} of ${models}`);

it('asks the preferred provider first, then the default one, then the others in their order', () => {
  const order = (preferred?: string) =>
    providerService.resolveFailoverChain(preferred).map(({ id }) => id);
  expect(order('c')).toEqual(['c', 'b', 'a']);
  expect(order()).toEqual(['b', 'a', 'c']);
  // An unknown id matches no row: `b` gets rank 1, while `a` and `c` share rank 2 and keep their
  // listed order.
  expect(order('gone')).toEqual(['b', 'a', 'c']);
  expect(providerService.resolveActive()).toMatchObject({ id: 'b', apiKey: null });
  providerRepo.setActive('empty');
  // The first row stands in only when no default is set. A default without a model gives null,
  // although `a` could answer.
  expect(providerService.resolveActive()).toBeNull();
});

it('narrows the chain to a purpose as soon as any model is classified', () => {
  expect(modelsFor('knowledge_retrieval')).toEqual([
    'b m1 of m1',
    'a m2 of m1,m2,m3',
    'c m1 of m1',
  ]);
  store('a', ['m1', 'm2', 'm3'], { m2: ['coding'], m3: ['coding', 'general'] });
  // `b` is preferred but has no classified model, so it drops out as soon as `a` has one. `a`
  // gives one entry for each fitting model.
  expect(modelsFor('project_build', 'b')).toEqual(['a m2 of m2', 'a m3 of m3']);
  expect(modelsFor('automation', 'c')).toEqual(['a m3 of m3']);
  expect(modelsFor('knowledge_retrieval')).toEqual([]);
});

it('keeps what was meant for an agent on this computer on it', () => {
  const here = (id: string, classified: ModelClassifications = {}) =>
    providerRepo.upsert({
      id,
      providerName: 'CUSTOM',
      baseUrl: 'http://127.0.0.1:8080/v1',
      models: ['m1'],
      modelClassifications: classified,
    });
  here('local');
  here('other');
  expect(modelsFor('automation', 'local')).toEqual(['local m1 of m1', 'other m1 of m1']);
  store('a', ['m1'], { m1: ['general'] });
  // Classifying `a` brings purposes into force, even though `a` itself is kept out of this chain.
  // `local` is exempt because it is preferred; `other` is not.
  expect(modelsFor('automation', 'local')).toEqual(['local m1 of m1']);
  here('local', { m1: ['embedding'] });
  // A single classified model ends that exemption, and the chain stays empty rather than reaching
  // for `a`.
  expect(modelsFor('automation', 'local')).toEqual([]);
  expect(modelsFor('automation')).toEqual(['a m1 of m1']);
});

it('gives a generator the chosen model alone, or everyone who serves the purpose', () => {
  const chosen = (model?: string, purpose?: AgentPurpose) =>
    resolveGenerationProviders('a', model, purpose);
  expect(resolveGenerationProviders().map(({ id }) => id)).toEqual(['b', 'a', 'c']);
  expect(chosen()).toMatchObject([{ id: 'a', model: 'm2', models: ['m2'] }]);
  expect(chosen(' m3 ')).toMatchObject([{ model: 'm3', models: ['m3'] }]);

  store('a', ['m1', 'm2'], { m1: ['embedding'] });
  expect(() => chosen('m 1')).toThrow('The selected AI model name is invalid.');
  expect(() => chosen('m1', 'project_build')).toThrow('is not classified for project build. Edit');
  expect(() => resolveGenerationProviders('gone')).toThrow('provider could not be found');
  expect(() => resolveGenerationProviders('empty')).toThrow('has no available model');
  expect(() => resolveGenerationProviders()).toThrow('No suitable AI Agent is configured');
});

it('misses an agent only when none has a model', () => {
  expect(() => assertAgentConfigured()).not.toThrow();
  // `empty` is still stored after this loop, so the error below depends on models, not on rows.
  for (const id of ['a', 'b', 'c']) providerRepo.remove(id);
  expect(() => assertAgentConfigured('Add one.')).toThrow(
    expect.objectContaining({ code: 'AI_NOT_CONFIGURED', message: 'Add one.' }),
  );
});
