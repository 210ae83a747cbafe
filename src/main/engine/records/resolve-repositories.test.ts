import { expect, test } from 'vitest';

import type { JsonRecord } from '#shared/workflow/json-value';

import { sampleContext } from '../../step-kit/step-context.fixture';
import { resolveRepositories } from './resolve-repositories';

const results = { list: ['https://example.com/one', { repositoryUrl: 'https://example.com/two' }] };

const resolve = (inputs: JsonRecord, bag: object = {}) =>
  resolveRepositories(inputs, sampleContext(results, bag));

const at = (name: string) => `https://example.com/${name}`;

test.each<[inputs: JsonRecord, names: string[]]>([
  [{}, []],
  [{ repositoryUrl: `${at('a.git')}, ${at('b')}\n` }, ['a', 'b']],
  [{ sourceMode: 'Configured', repositoryUrl: at('a') }, []],
  [{ sourceMode: 'configured', repositories: '{{ results.list }}' }, ['one', 'two']],
  [{ sourceMode: 'variable', repositoryListPath: 'results.list' }, ['one', 'two']],
  [
    { sourceMode: 'configured', repositories: [at('api'), at('API'), at('x/'), '', at('api-2')] },
    ['api', 'API-2', 'repository-3', 'api-2-4'],
  ],
  [{ repositoryUrl: 'git@example.com:team/..' }, ['repository']],
  [
    { repositoryUrl: `${at('attachments')},${at('Repositories.git')}` },
    ['attachments-repository', 'Repositories-repository'],
  ],
  [{ repositoryUrl: at('{{ results.list.length }}/my app') }, ['my-app']],
  [
    {
      sourceMode: 'configured',
      repositories: [at('.git.git.git'), { url: at('a'), name: '.Git-' }],
    },
    ['.git-repository', '.Git-repository-2'],
  ],
])('%j gives %j', (inputs, names) => {
  expect(resolve(inputs).map(({ name }) => name)).toEqual(names);
});

test('an empty branch means the default one, a missing one that of the step', () => {
  const repositories = [
    { url: at('a'), branch: '' },
    { url: at('b') },
    { url: at('c'), branch: 'x' },
  ];
  const branches = resolve({ sourceMode: 'configured', repositories, branch: 'dev' });
  expect(branches.map(({ branch }) => branch)).toEqual(['', 'dev', 'x']);
});

test('what comes from outside is no template', () => {
  const secretsCache = { KEY: 'secret' };
  const repositoryUrl = at('{{ secrets.KEY }}');
  expect(resolve({}, { repositoryUrl, secretsCache })).toMatchObject([{ url: repositoryUrl }]);
});

test.each<[inputs: JsonRecord]>([[{}], [{ repositoryUrl: '{{ task.repositoryUrl }}' }]])(
  'with %j, the address of the task keeps its login',
  (inputs) => {
    const repositoryUrl = 'https://octo:correct-horse@example.com/one';
    const { task, ...run } = sampleContext({}, { repositoryUrl: at('one') });
    const context = { ...run, task: { ...task, repositoryUrl } };
    expect(resolveRepositories(inputs, context)).toMatchObject([{ url: repositoryUrl }]);
  },
);

test.each([
  ['file:///etc', 'Unsupported repository URL protocol: file:'],
  ['ext::sh -c id', 'Unsupported repository URL protocol: ext:'],
  ['/home/me', 'The address of a repository cannot be read.'],
  ['--upload-pack=id', 'The address of a repository cannot be read.'],
])('refuses %s', (repositoryUrl, message) => {
  expect(() => resolve({ repositoryUrl })).toThrow(message);
});
