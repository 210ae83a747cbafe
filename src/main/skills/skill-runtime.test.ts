/*
 * Runs the skill runtime on real files in temporary folders, from the catalog and loading to
 * files, rules and commands, and then tries the word matching on its own with made-up skills. Each
 * workspace gets a random folder of its own, while the folder of global skills is shared by the
 * tests, so the one that writes there clears it again.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

import { expect, test } from 'vitest';

import { matchSkillsForRequest, rankSkillsForRequest } from '#shared/skills/match-skills';
import { skillTemplate } from '#shared/skills/skill-file';

import { useTemporaryDatabase } from '../database/database.fixture';
import { globalSkillsDir } from './skill-folders';
import { createSkillRuntime } from './skill-runtime';

const data = useTemporaryDatabase();

function workspaceWith(files: Readonly<Record<string, string>>): string {
  const root = join(data, `workspace-${Math.random()}`);
  for (const [path, text] of Object.entries(files)) {
    const file = join(root, '.orvane/skills', path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text);
  }
  return root;
}

/**
 * Gives an object with one path and its text, to be spread into the files of a workspace. A later
 * key of the same path wins, which is how `own/SKILL.md` gets a different front matter below.
 */
const skill = (name: string, description = 'For tests', body = `Do ${name}.`) => ({
  [`${name}/SKILL.md`]: skillTemplate(name, description, body),
});

test('an agent knows the skills that fit first, and loads them', () => {
  const workspaceRoot = workspaceWith({
    ...skill('deploy', 'Publishes to servers'),
    ...skill('style', 'How code is written', 'Write $1.'),
    'style/guide.md': 'Be brief.',
    'style/.env': 'SECRET',
    ...skill('own'),
    'own/SKILL.md': '---\nname: own\ndescription: Mine\ndisable-model-invocation: true\n---\nMine.',
  });
  const runtime = createSkillRuntime({ workspaceRoot });
  // `own` is missing, since agents may not start it, and `style` comes before `deploy` because the
  // request names it.
  expect(runtime.catalogSection('write code in style', 4000)).toMatch(
    /- style: How code is written\n- deploy: Publishes to servers\n$/,
  );
  // One character less than the full list needs, so the second of the two lines drops out and the
  // note counts it.
  const budget = runtime.catalogSection('', 4000).length - 1;
  expect(runtime.catalogSection('', budget)).toMatch(/\(1 less relevant skill not listed\.\)\n$/);
  expect(runtime.catalogSection('', 100)).toBe('');

  expect(runtime.load('style', 'tests')).toMatchObject({
    text: expect.stringMatching(/^# Skill: style\n\nWrite tests\.[^]*\n- guide\.md$/),
  });
  expect(runtime.load('x')).toMatchObject({ error: expect.stringContaining('deploy, style.') });
  expect(runtime.load('own')).toMatchObject({ error: expect.stringContaining('by the user') });
  const started = createSkillRuntime({ workspaceRoot, preActivated: ['own'] });
  expect(started.load('own')).toMatchObject({ ok: true });

  expect(runtime.readFile('skill://style/guide.md')).toEqual({ ok: true, content: 'Be brief.' });
  // A hidden file, a way into another skill, an unknown skill and a reference without a path.
  for (const path of ['style/.env', 'style/../own/SKILL.md', 'gone/a', 'style/']) {
    expect(runtime.readFile(`skill://${path}`).ok).toBe(false);
  }
});

test('rules of a skill count while it is used, and those of a project once the user started it', () => {
  const rules = '---\nname: status\ndescription: S\nallowed-tools: Bash(git status:*)\n---\nLook.';
  const workspaceRoot = workspaceWith({ 'status/SKILL.md': rules });
  const action = { action: 'run_command', command: 'git status -s' };
  const loaded = createSkillRuntime({ workspaceRoot });
  expect(loaded.load('status').ok).toBe(true);
  // Loaded by the agent, a project skill approves nothing; started by the user, as in the second
  // runtime, it does so even without a `load`.
  expect(loaded.preApproves(action)).toBe(false);
  expect(loaded.expandCommand('ls ${SKILL_DIR}')).toBe(
    `ls ${join(workspaceRoot, '.orvane/skills/status')}`,
  );
  expect(createSkillRuntime({ workspaceRoot, preActivated: ['status'] }).preApproves(action)).toBe(
    true,
  );

  const global = join(globalSkillsDir(), 'status/SKILL.md');
  mkdirSync(dirname(global), { recursive: true });
  writeFileSync(global, rules);
  const forAll = createSkillRuntime({ workspaceRoot: null });
  // The rules of a global skill count from its `load` on, with no start by the user.
  expect(forAll.preApproves(action)).toBe(false);
  forAll.load('status');
  expect(forAll.preApproves(action)).toBe(true);
  rmSync(dirname(global), { recursive: true });
});

test('a skill that a request plainly needs is loaded, as far as there is room', () => {
  const workspaceRoot = workspaceWith(skill('code-review', 'Reviews', 'Look. '.repeat(500)));
  const { autoLoad } = createSkillRuntime({ workspaceRoot });
  const { names, text } = autoLoad('Please do a code review', 1500);
  expect(names).toEqual(['code-review']);
  // The body alone has about 3000 characters. The cut text fills the 1500 exactly, with the mark
  // at its end.
  expect(text).toHaveLength(1500);
  // 300 is below the 400 that must be free for a skill, so none is loaded.
  expect(autoLoad('Please do a code review', 300).names).toEqual([]);
  expect(autoLoad('Bake a cake', 1500).names).toEqual([]);
});

test('rare words that both have tell which skill a request needs', () => {
  const skills = [
    { name: 'sql-migrations', description: 'Changes tables of databases' },
    { name: 'api-errors', description: 'How an API tells errors' },
    { name: 'charts', description: 'Draws numbers' },
  ];
  const namesOf = (found: readonly { readonly name: string }[]) => found.map(({ name }) => name);
  expect(namesOf(matchSkillsForRequest(skills, 'Write a migration for the SQL table'))).toEqual([
    'sql-migrations',
  ]);
  expect(namesOf(matchSkillsForRequest(skills, 'charts of api errors'))).toEqual([
    'api-errors',
    'charts',
  ]);
  // `digital` and `capital` hold the letters of `git` and `api`, which must not count as words.
  const others = [
    ...['git', 'api', 'pdf-report', 'invoice'].map((name) => ({ name, description: '' })),
    { name: 'sales', description: 'Отчёты о продажах магазина' },
    { name: 'sql', description: '查询数据库并生成报表' },
  ];
  expect(
    namesOf(matchSkillsForRequest(others, 'Write a pdf report about digital capital markets')),
  ).toEqual(['pdf-report']);
  expect(namesOf(matchSkillsForRequest(others, 'Pay all invoices'))).toEqual(['invoice']);
  // Both words stand in other forms than in the description and must match all the same.
  expect(namesOf(matchSkillsForRequest(others, 'Сделай отчёт по продажам'))).toEqual(['sales']);
  expect(namesOf(matchSkillsForRequest(others, '查询数据库'))).toEqual(['sql']);
  expect(namesOf(rankSkillsForRequest(others, 'Продажи'))[0]).toBe('sales');
  // Ranking drops nothing: skills without a match follow in the order given.
  expect(namesOf(rankSkillsForRequest(skills, 'charts'))).toEqual([
    'charts',
    'sql-migrations',
    'api-errors',
  ]);
});
