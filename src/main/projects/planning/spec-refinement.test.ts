/*
 * Runs refinements from request to files: a scripted model server answers, and the tests then look
 * at the spec folder, the records and the skills. Answers come from server.script or, when that is
 * empty, from whileAsked, which can also change files while the request is under way. Each test
 * starts with an empty script and a new project folder, writes its documents there and syncs them
 * before it refines.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';

import { skillTemplate } from '#shared/skills/skill-file';

import {
  type ModelServer,
  startModelServer,
} from '../../../../tests/peers/model-server/model-server';
import { installDesktop } from '../../../desktop/desktop';
import { createFakeDesktop } from '../../../desktop/fake-desktop';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { projectRepo } from '../../database/repos/project-repo';
import { projectSpecRepo } from '../../database/repos/project-spec-repo';
import { providerRepo } from '../../database/repos/provider-repo';
import { skillRegistry } from '../../skills/skill-registry';
import { useWorkerPrograms } from '../../workers/worker-programs.fixture';
import { specDocuments } from '../specs/spec-documents';
import { markSpec } from '../specs/spec-status';
import { syncFromDisk } from '../specs/spec-sync';
import { writeGeneratedSkills } from './generated-skills';
import { specRefinement } from './spec-refinement';

// Whole requests: gateway, worker process, model server, real folders.

// Measuring models in the background would take answers from the script.
vi.mock('../../providers/classification/classification-queue');

const data = useTemporaryDatabase();
useWorkerPrograms(data, { ai: './ai/entry.ts', scan: './scan/entry.ts' });

/** What happens while the model works, when the script has no answer of its own. */
let whileAsked: () => string;
let server: ModelServer;
// The arrow function reads whileAsked anew at each request. Passed directly it would still be
// undefined, as tests set it later.
beforeAll(async () => void (server = await startModelServer({ answer: () => whileAsked() })));
afterAll(() => server.stop());

let root: string;
let id: string;
beforeEach(() => {
  const baseUrl = server.baseUrls.OPENAI_COMPATIBLE;
  const [apiProtocol, model] = ['OPENAI_COMPATIBLE', 'llama3.1:8b'] as const;
  const facts = { apiProtocol, baseUrl, model, models: [model] };
  // An upsert, since this runs before each test with the same id.
  providerRepo.upsert({ id: 'PV1', providerName: 'OPENAI', ...facts });
  // Emptied in place, because the server holds this very array. An answer left over from a failed
  // test would otherwise go to the next one.
  server.script.length = 0;
  root = join(data, `project-${Math.random()}`);
  mkdirSync(join(root, 'specs'), { recursive: true });
  ({ id } = projectRepo.create({ name: 'Shop', workspaceRoot: root, aiRules: ['Be brief'] }));
});

/** Complete, as a model writes it, but for the title. */
const text = (title: string) =>
  `# ${title}\n\n> A summary.\n\n## Goal\n\nIt works.\n\n## Implementation Files\n\n- \`src/app.ts\`\n\n## Requirements\n\n- Do it\n\n## Acceptance Criteria\n\n- It is done\n\n## Notes\n\n- None\n`;
/**
 * Files written straight to the folder are unknown to the records until syncFromDisk has run, so
 * the ids are read after it.
 */
const write = async (files: Readonly<Record<string, string>>) => {
  for (const [name, content] of Object.entries(files)) {
    writeFileSync(join(root, 'specs', name), content);
  }
  await syncFromDisk(id);
  return projectSpecRepo.listByProject(id).map((spec) => spec.id);
};
const read = (name: string) => readFileSync(join(root, 'specs', name), 'utf8');
const answer = (...specs: readonly { title: string; content: string }[]) =>
  JSON.stringify({ specs });
const refine = () => specRefinement.refineSpecs({ id, prompt: 'Add payment' });
const state = () =>
  projectSpecRepo.listByProject(id).map(({ fileName, status }) => `${fileName} ${status}`);

test('changes only what the model changed, and puts new specs in their place', async () => {
  // Differs from what the model returns only by its last line break, so the exact comparison below
  // shows any rewrite.
  const byHand = '# Cart\n\nHolds what is bought.\n';
  const [cart] = await write({ '01-cart.md': byHand, '02-ship.md': text('Ship') });
  markSpec(String(cart), 'done', null);
  // The title "cart " differs in case and blanks, yet has to be taken for the spec that is there.
  // Pay stands between the two known specs, which decides its number.
  server.script.push(
    answer(
      { title: 'cart ', content: byHand.trim() },
      { title: 'Pay', content: text('Pay') },
      { title: 'Ship', content: text('Ship').replace('Do it', 'Do more') },
    ),
  );
  expect(await refine()).toMatchObject({ name: 'Shop', aiRules: ['Be brief'] });
  expect(read('01-cart.md')).toBe(byHand);
  // Ship was 02 and moves to 03 to make room for Pay. Its new content has to move along with it.
  expect(read('03-ship.md')).toContain('Do more');
  // Cart is still done, as a spec that comes back unchanged loses no progress.
  expect(state()).toEqual([
    'specs/01-cart.md done',
    'specs/02-pay.md queued',
    'specs/03-ship.md queued',
  ]);
});

test('what was built or written meanwhile is never lost', async () => {
  const [cart] = await write({ '01-cart.md': text('Cart'), '02-ship.md': text('Ship') });
  markSpec(String(cart), 'done', null);
  // Leaves out Cart, which is done, so the whole answer is refused.
  server.script.push(answer({ title: 'Ship', content: text('Ship') }));
  await expect(refine()).rejects.toThrow('would delete 1 already-built specification: Cart.');

  // The script is used up by now, so this answers. It edits Ship after the refinement has read it
  // and before the answer arrives.
  whileAsked = () => {
    writeFileSync(join(root, 'specs/02-ship.md'), 'Mine');
    return answer(
      { title: 'Cart', content: text('Cart').replace('Do it', 'Do more') },
      { title: 'Ship', content: text('Ship') },
    );
  };
  await expect(refine()).rejects.toThrow('"Ship" changed while the AI was working');
  // Cart comes first in the answer and has a real change, and still must keep its old text. So the
  // edit of Ship has to be noticed before any document is written; the loop of
  // applyGeneratedProjectFiles alone would reach Cart first.
  expect([read('01-cart.md'), read('02-ship.md')]).toEqual([text('Cart'), 'Mine']);
});

test('who wants to keep the specs that a plan leaves out is asked first', async () => {
  const desktop = createFakeDesktop();
  installDesktop(desktop);
  // Deletes the file for real, so that a removed spec is also gone from the folder.
  desktop.system.moveToTrash = async (path) => void rmSync(path);
  const names = ['Cart', 'Pay', 'Returns'];
  await write(Object.fromEntries(names.map((name) => [`${name}.md`, text(name)])));
  const changed = answer({ title: 'Pay', content: text('Pay').replace('Do it', 'Take cards') });
  const ask = vi.spyOn(desktop.dialogs, 'message');
  // The button is the place in the list of buttons: 0 keeps, 1 removes. Keeping has to come first,
  // since after a removal there would be nothing left to ask about.
  for (const [button, left] of [
    [0, names],
    [1, ['Pay']],
  ] as const) {
    ask.mockResolvedValueOnce({ button, checked: false });
    // Each round needs its own answer. In the second, Pay already has the changed text, and only
    // the question about the other two remains.
    server.script.push(changed);
    await refine();
    expect(projectSpecRepo.listByProject(id).map(({ title }) => title)).toEqual(left);
  }
  // Pay is not named, because the answer contains it.
  expect(ask.mock.calls[0]?.[0]).toMatchObject({
    message: 'The new plan leaves out Cart and Returns',
    buttons: ['Keep them', 'Remove them'],
  });
});

test('of a large plan a model may return a part', async () => {
  // The numbers run from 10 to 40, all with two digits, so the files sort by name in the same
  // order as the titles.
  const names = Array.from({ length: 31 }, (_, place) => `Part ${place + 10}`);
  await write(Object.fromEntries(names.map((name) => [`${name.slice(5)}-part.md`, text(name)])));
  // One of 31 comes back. The other 30 must stay, though the answer does not mention them.
  server.script.push(
    answer({ title: 'Part 20', content: text('Part 20').replace('It works', 'So') }),
  );
  await refine();
  expect(projectSpecRepo.listByProject(id).map(({ title }) => title)).toEqual(names);
  // The full stop after "It works" is not replaced, so the changed text reads "So." and no other
  // spec contains that.
  const changed = readdirSync(join(root, 'specs')).filter((name) => read(name).includes('So.'));
  expect(changed).toEqual(['20-part.md']);
});

test('skills change as the specs do, and nobody loses one that was edited meanwhile', async () => {
  await write({ '01-cart.md': text('Cart') });
  // Two skills exist before the request; "errors" in the answer is new.
  for (const name of ['style', 'tests']) {
    await skillRegistry.writeToProject(root, { name, description: 'Rules', body: `Old ${name}.` });
  }
  const skills = ['style', 'tests', 'errors'].map((title) => ({ title, content: `New ${title}.` }));
  // Only "tests" is edited while the model works. Cart comes back as it was, so that only skills
  // are at stake.
  whileAsked = () => {
    writeFileSync(
      join(root, '.orvane/skills/tests/SKILL.md'),
      skillTemplate('tests', 'x', 'Mine.'),
    );
    return JSON.stringify({ specs: [{ title: 'Cart', content: text('Cart') }], skills });
  };
  // Resolves, unlike a refinement during which a spec was edited: the edited skill is passed over,
  // and the others are still written.
  await refine();
  const bodies = skillRegistry.ofProject(root).map(({ name, body }) => [name, body.trim()]);
  // The body written by hand must be exactly as it was, while the generated ones need only contain
  // the new text.
  expect(bodies).toEqual([
    ['errors', expect.stringContaining('New errors.')],
    ['style', expect.stringContaining('New style.')],
    ['tests', 'Mine.'],
  ]);
});

test('skills under titles in any script are kept apart, and found again', async () => {
  const titles = ['Стиль кода', 'Ошибки', 'API: ошибки', 'API: стиль'];
  // The second round has the same titles with new content, as a later refinement would. Inside the
  // loop, text is this word and not the helper above.
  for (const text of ['Old', 'New']) {
    await writeGeneratedSkills(
      root,
      titles.map((title) => ({ title, content: `${text} ${title}` })),
    );
  }
  const bodies = skillRegistry.ofProject(root).map(({ name, body }) => [name, body.trim()]);
  // Four entries, all new, show that the second round found each skill again instead of adding
  // one. Titles without Latin letters are numbered, and the two that share "API" are told apart by
  // a suffix.
  expect(Object.fromEntries(bodies)).toEqual({
    'skill-1': 'New Стиль кода',
    'skill-2': 'New Ошибки',
    api: 'New API: ошибки',
    'api-2': 'New API: стиль',
  });
});

test('skills of older projects are documents like the specs', async () => {
  await write({ '01-cart.md': text('Cart') });
  // Here the skill is a document among the project's records and not one written through
  // skillRegistry, and the refinement has to go on in that way.
  const { id: skillId } = await specDocuments.create(id, 'Style', 'skill');
  server.script.push(
    JSON.stringify({
      specs: [{ title: 'Cart', content: text('Cart') }],
      skills: [
        { title: 'Errors', content: 'New errors.' },
        { title: 'Style', content: 'New style.' },
      ],
    }),
  );
  await refine();
  const documents = projectSpecRepo.listByProject(id, 'skill');
  // The order is that of the answer, so the new skill comes before the older one. Unlike those of
  // specs, these file names carry no number.
  expect(documents.map(({ fileName }) => fileName)).toEqual([
    'skills/errors.md',
    'skills/style.md',
  ]);
  // The same id shows that Style was updated in place, not removed and created again.
  expect(documents[1]?.id).toBe(skillId);
});
