/*
 * Checks waivers and repairs against a real database and real files in a temporary folder. Each
 * test gets its own project, writes specs to disk and syncs them, then compiles the project's
 * readiness again after each change. Findings are addressed by id and fingerprint together, as the
 * services demand.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { beforeEach, expect, test } from 'vitest';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { markSpec } from '../specs/spec-status';
import { syncFromDisk } from '../specs/spec-sync';
import { projectIntakeCompilerService as intake } from './project-intake-compiler-service';
import { readinessRepairs } from './readiness-repairs';

const data = useTemporaryDatabase();
let root: string;
let id: string;

// The `specs` folder has to exist before `write` is called, since `writeFileSync` creates no
// folders. The random name keeps the projects of different tests apart.
beforeEach(() => {
  root = join(data, `project-${Math.random()}`);
  mkdirSync(join(root, 'specs'), { recursive: true });
  ({ id } = projectRepo.create({ name: 'Shop', workspaceRoot: root }));
});

const write = async (name: string, text: string) => {
  writeFileSync(join(root, 'specs', name), text);
  await syncFromDisk(id);
};
const read = (name: string) => readFileSync(join(root, 'specs', name), 'utf8');
/**
 * Answers the id and fingerprint as a pair that can be spread into `waive` or
 * `autoFixIntakeFinding`. With several findings of a category it takes the first.
 */
const find = async (category: string) => {
  const finding = (await intake.compile(id)).findings.find((each) => each.category === category);
  if (!finding) throw new Error(`No ${category}`);
  return [finding.id, finding.fingerprint] as const;
};

/**
 * Names a file in backticks but has no acceptance criteria, which leaves exactly one blocker.
 */
const CART = '# Cart\n\n## Requirements\n\n- Holds what is bought\n\nSee `src/cart.ts`.\n';

test('a waiver counts until the text changes', async () => {
  await write('01-cart.md', CART);
  await expect(intake.assertReady(id)).rejects.toMatchObject({
    code: 'PROJECT_INTAKE_BLOCKED',
    message: expect.stringContaining('1 unresolved blocker.'),
  });
  const before = await intake.compile(id);
  const finding = await find('acceptance_criteria');
  // Trimmed, " short " has 5 characters, below the minimum of 10. "Only a prototype" has 16 and
  // passes.
  await expect(intake.waive(id, ...finding, ' short ')).rejects.toThrow('between 10 and 1,000');
  const waived = await intake.waive(id, ...finding, 'Only a prototype');
  expect(waived).toMatchObject({ ready: true, waivedCount: 1, fingerprint: before.fingerprint });

  // One more line break is enough: the finding keeps its id but gets another fingerprint, so the
  // waiver no longer applies and the old pair is refused.
  await write('01-cart.md', `${CART}\n`);
  const lapsed = await intake.compile(id);
  expect(lapsed).toMatchObject({ ready: false, findings: [{ id: finding[0], waiver: null }] });
  await expect(intake.waive(id, ...finding, 'Only a prototype')).rejects.toThrow('Refresh');
});

test('each conflict between rules has a waiver of its own', async () => {
  projectRepo.update(id, { aiRules: ['Use tabs', 'Never use tabs', 'Use dots', 'Never use dots'] });
  // The four rules make two conflicts that share an id. Each round compiles again and waives the
  // one still open, so the second waiver must not push out the first.
  for (const _conflict of [1, 2]) {
    const { findings } = await intake.compile(id);
    const open = findings.find(({ waiver }) => !waiver);
    await intake.waive(id, String(open?.id), String(open?.fingerprint), 'Both are meant so');
  }
  expect(await intake.compile(id)).toMatchObject({ ready: true, waivedCount: 2 });
  // Revoking goes by id alone, so this one call takes back both waivers.
  expect(await intake.revokeWaiver(id, (await find('guidance_conflict'))[0])).toMatchObject({
    ready: false,
    waivedCount: 0,
  });
});

test('a repair on request is an edit, one before a build is none', async () => {
  await write('01-cart.md', CART);
  // `replace` with a string changes the first match only, which here is the heading. Without the
  // sentence on its file, Pay lacks both files and criteria.
  await write('02-pay.md', CART.replace('Cart', 'Pay').replace('See `src/cart.ts`.', ''));
  await write('03-empty.md', '');
  const [cart, pay] = projectSpecRepo.listByProject(id);
  markSpec(String(cart?.id), 'done', null);
  markSpec(String(pay?.id), 'failed', 'No luck');

  // Cart is skipped because it is done, and the empty spec because it has no requirements to work
  // from.
  expect(await readinessRepairs.autoRepairIntake(id)).toEqual(['Pay']);
  expect(read('01-cart.md')).toBe(CART);
  expect(read('02-pay.md')).toMatch(/## Implementation Files[^]*## Acceptance Criteria/);
  // The automatic repair leaves the status at "failed". After the repair on request further down,
  // the same spec is "queued".
  expect(projectSpecRepo.get(String(pay?.id))?.status).toBe('failed');
  expect(await readinessRepairs.autoRepairIntake(id)).toEqual([]);

  const finding = await find('acceptance_criteria');
  const { findings } = await readinessRepairs.autoFixIntakeFinding(id, ...finding);
  expect(findings.map((each) => each.id)).not.toContain(finding[0]);
  expect(projectSpecRepo.get(String(pay?.id))?.status).toBe('queued');
  await expect(readinessRepairs.autoFixIntakeFinding(id, ...finding)).rejects.toThrow('Refresh');
});
