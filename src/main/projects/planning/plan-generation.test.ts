/*
 * Sends plan requests to a local model server and checks the answers, the files on disk and the
 * progress that is heard. The server answers as a trial model unless a test puts an answer into
 * its script first. Its list of calls is shared by all tests, so they compare it with an earlier
 * count instead of with zero. Each test gets a location of its own.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import type { ProjectGenerationProgress } from '#shared/projects/plan-generation';
import { IPC_EVENTS } from '#shared/channels';

import {
  type ModelServer,
  startModelServer,
} from '../../../../tests/peers/model-server/model-server';
import { answerAsTrialModel } from '../../../../tests/peers/model-server/trial-model';
import { eventBus } from '../../core/event-bus';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { projectRepo } from '../../database/repos/project-repo';
import { providerRepo } from '../../database/repos/provider-repo';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { specDocuments } from '../specs/spec-documents';
import { planGeneration } from './plan-generation';

// Whole requests: gateway, worker process, model server, real folders.

// Measuring models in the background would take answers from the script.
vi.mock('../../providers/classification/classification-queue');

const data = useTemporaryDatabase();
useWorkerPrograms(data, { ai: './ai/entry.ts' });

let server: ModelServer;
beforeAll(async () => void (server = await startModelServer({ answer: answerAsTrialModel })));
afterAll(() => server.stop());

let location: string;
beforeEach(() => {
  location = join(data, `projects-${Math.random()}`);
  // Answers that a test did not use up would otherwise go to the next one.
  server.script.length = 0;
  const baseUrl = server.baseUrls.OPENAI_COMPATIBLE;
  const [apiProtocol, model] = ['OPENAI_COMPATIBLE', 'llama3.1:8b'] as const;
  providerRepo.upsert({
    id: 'PV1',
    providerName: 'OPENAI',
    apiProtocol,
    baseUrl,
    model,
    models: [model],
  });
});

/**
 * Requests share the operation id "a" unless a test names another, which matters where several run
 * at once.
 */
const plan = (facts: Partial<Parameters<typeof planGeneration.generate>[0]> = {}) =>
  planGeneration.generate({ prompt: 'A greeter', operationId: 'a', location, ...facts });

test('asks only what a model wants to know', async () => {
  expect((await planGeneration.clarifyGenerate({ prompt: 'A greeter' })).questions).toEqual([]);
  const { questions } = await planGeneration.clarifyGenerate({ prompt: 'A greeter. Ask me!' });
  expect(questions.map(({ id, kind }) => [id, kind])).toEqual([
    ['language', 'select'],
    ['name', 'text'],
  ]);
  // Prose without any questions in it counts as none, so an unhelpful model does not hold up the
  // user.
  server.script.push('I have no idea.');
  expect((await planGeneration.clarifyGenerate({ prompt: 'A greeter' })).questions).toEqual([]);
  await expect(planGeneration.clarifyGenerate({ prompt: ' ' })).rejects.toThrow('Describe');
});

test('makes one project with all of its files, however often it is asked', async () => {
  const heard: ProjectGenerationProgress[] = [];
  const stop = eventBus.on(
    IPC_EVENTS.projectGenerationProgress,
    ({ payload }) => void heard.push(payload),
  );
  const calls = server.calls.length;
  // The blank language stands for a question left unanswered. Only the name may reach the prompt,
  // which is why a blank line has to follow it there.
  const answers = { name: 'Ada', language: ' ' };
  // Three requests at once: the second differs only in its operation id and joins the first, while
  // the third uses the id "a" for another prompt and is refused.
  const [project, same] = await Promise.all([
    plan({ answers }),
    plan({ answers, operationId: 'b' }),
    expect(plan({ prompt: 'Another one' })).rejects.toThrow('already being used'),
  ]);
  stop();
  expect(same).toEqual(project);
  // Two callers were served by one answer of the model.
  expect(server.calls.length - calls).toBe(1);
  expect(server.calls.at(-1)?.chat?.messages.at(-1)?.text).toContain('exactly\n- name: Ada\n\n');
  expect(projectRepo.list()).toHaveLength(1);
  // No provider was named in the request, so none is kept as the user's choice.
  expect(project).toMatchObject({ status: 'draft', agentProviderId: null, agentModel: null });
  expect(project.workspaceRoot).toBe(join(location, 'greeter'));
  const specs = await specDocuments.list(project.id);
  expect(specs.map(({ fileName, title, status }) => [fileName, title, status])).toEqual([
    ['specs/01-greeting.md', 'Greeting', 'queued'],
    ['specs/02-command-line.md', 'Command line', 'queued'],
  ]);
  // The skill's folder is named after its title, and its description joins the title to the first
  // telling sentence.
  const skill = join(project.workspaceRoot, '.orvane/skills/coding-conventions/SKILL.md');
  expect(readFileSync(skill, 'utf8')).toContain(
    'description: "Coding conventions — whenever code of this project is written or changed."',
  );
  // The request that joined is told of the end as well, under its own id.
  expect(heard.filter(({ operationId }) => operationId === 'b').at(-1)?.percent).toBe(100);
});

test('no model is asked when there is no place for the project', async () => {
  // A file stands where a parent folder would be needed, so nothing can be created below it.
  const file = join(data, 'notes.txt');
  writeFileSync(file, '');
  const calls = server.calls.length;
  await expect(plan({ location: join(file, 'new') })).rejects.toThrow('Choose another location.');
  expect(server.calls).toHaveLength(calls);
});

test('nothing stays of a plan that fails or is cancelled', async () => {
  // Well-formed JSON without specs: it can be parsed and fails only at the count.
  server.script.push('{"name": "Empty", "specs": []}');
  await expect(plan()).rejects.toThrow('did not return any spec files');
  // Cancels at the latest phase before the end, when the plan has been accepted and saving begins.
  // This reaches the clearing up in createPlannedProject, which the empty plan above never does.
  const stop = eventBus.on(IPC_EVENTS.projectGenerationProgress, ({ payload }) => {
    if (payload.stage === 'saving') planGeneration.cancelGenerate(payload.operationId);
  });
  await expect(plan()).rejects.toThrow('cancelled by the user');
  stop();
  // The location itself may have been made on the way; what counts is that no project folder stays
  // in it.
  expect(existsSync(location) ? readdirSync(location) : []).toEqual([]);
  expect(projectRepo.list()).toEqual([]);
  // The operation is over, so there is nothing left to cancel under its id.
  expect(planGeneration.cancelGenerate('a')).toEqual({ cancelled: false });
});
