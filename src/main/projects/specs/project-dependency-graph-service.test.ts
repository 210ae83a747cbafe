/*
 * Checks the dependency graph end to end, with spec files on disk and a temporary database instead
 * of mocks. Each test gets its own project and folder, writes its specs through one helper and
 * reads the resulting edges back as short strings such as "Aa > Bb: manual". The files have to be
 * listed before the graph is asked for, because the graph takes its specs from the database and
 * only their contents from the folder.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

import { beforeEach, expect, test } from 'vitest';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { projectRepo } from '../../database/repos/project-repo';
import { projectDependencyGraphService as graphs } from './project-dependency-graph-service';
import { specDocuments } from './spec-documents';
import { markSpec } from './spec-status';

const data = useTemporaryDatabase();
let root: string;
let projectId: string;

beforeEach(() => {
  root = join(data, `project-${Math.random()}`);
  mkdirSync(join(root, 'specs'), { recursive: true });
  projectId = projectRepo.create({ name: 'Shop', workspaceRoot: root }).id;
});

/** Writes the specs in their order, each with its title and text, and answers their ids. */
async function plan(...specs: [title: string, text?: string][]): Promise<string[]> {
  // File names carry the place and the title, so a second call with the same titles in the same
  // places overwrites the earlier files instead of adding new ones.
  for (const [index, [title, text = '']] of specs.entries()) {
    // Text that begins with "depends-on" becomes front matter and is left out of the body, so it
    // counts as a declaration and not as prose to guess from.
    const depends = text.startsWith('depends-on') ? `---\n${text}\n---\n` : '';
    const content = `${depends}# ${title}\n${depends ? '' : text}`;
    writeFileSync(join(root, `specs/0${index + 1}-${title.toLowerCase()}.md`), content);
  }
  return (await specDocuments.list(projectId)).map(({ id }) => id);
}

async function edges() {
  const { edges, nodes } = await graphs.get(projectId);
  const titleOf = (id: string) => nodes.find(({ specId }) => specId === id)?.title;
  // Ids differ from run to run, so the edges are compared by title.
  return edges.map(
    ({ fromSpecId, toSpecId, kind }) => `${titleOf(fromSpecId)} > ${titleOf(toSpecId)}: ${kind}`,
  );
}

test('texts, layers and shared files say what comes first', async () => {
  await plan(
    ['Schema', 'Writes `src/db.ts`'],
    ['Sign-in', 'It is an api. It requires the search. '],
    ['Search', '## Implementation Files\n- `src/db.ts`'],
    ['Admin', 'Requirements:\nsearch, then ui'],
  );
  // Edges come by kind: what the text names, then layers, then shared files. Schema and Search
  // both claim src/db.ts, so the earlier one goes first.
  expect(await edges()).toEqual([
    'Search > Sign-in: explicit',
    'Schema > Sign-in: architecture',
    'Sign-in > Admin: architecture',
    'Schema > Search: file_conflict',
  ]);
  const { nodes, orderedSpecIds, criticalPath } = await graphs.get(projectId);
  const titles = (ids: readonly string[]) =>
    ids.map((id) => nodes.find(({ specId }) => specId === id)?.title);
  // Search is third in the list but moves ahead of Sign-in, which requires it.
  expect(titles(orderedSpecIds)).toEqual(['Schema', 'Search', 'Sign-in', 'Admin']);
  expect(titles(criticalPath)).toEqual(['Schema', 'Search', 'Sign-in', 'Admin']);
});

test('only a whole name right behind the words makes a prerequisite', async () => {
  await plan(
    ['Setup', 'Nothing else is required; login comes later.'],
    ['Hello', 'After signing in, people see the cart. After the hello, cart opens.'],
    ['Login', 'Requires [the basket](../specs/04-cart.md), `specs/05-search.md` and the Returns.'],
    ['Cart', 'Comes after Searching'],
    ['Search'],
    ['Returns'],
  );
  // Layers may add edges of their own here, so only the explicit ones are compared. "Searching"
  // does not count as Search, nor "signing in" as a spec.
  expect((await edges()).filter((edge) => edge.endsWith('explicit'))).toEqual([
    'Cart > Login: explicit',
    'Search > Login: explicit',
    'Returns > Login: explicit',
  ]);
});

test('guesses give way to what specs declare, and never close a circle', async () => {
  await plan(
    ['One', 'after Two'],
    ['Two', 'after One'],
    ['Three', 'depends-on: [Four]'],
    ['Four', 'after Three'],
  );
  // One and Two name each other, and the first guess wins. Three declares Four, so the guess that
  // Four comes after Three is dropped.
  expect(await edges()).toEqual(['Four > Three: manual', 'Two > One: explicit']);
  expect(await graphs.assertRunnable(projectId)).toMatchObject({ valid: true, cycles: [] });
});

test('a declared circle stops builds, and names its specs until somebody opens it', async () => {
  const [a = '', b = ''] = await plan(['Aa', 'depends-on: [Bb]'], ['Bb', 'depends-on: [Aa]']);
  await expect(graphs.assertRunnable(projectId)).rejects.toThrow('1 cycle: Aa -> Bb -> Aa.');
  // Rewriting the second file without its front matter opens the circle. Only Aa still needs Bb,
  // so Bb is built first.
  await plan(['Aa', 'depends-on: [Bb]'], ['Bb']);
  expect(await graphs.assertRunnable(projectId)).toMatchObject({ orderedSpecIds: [b, a] });
});

test('an order must respect the graph, and the references survive it', async () => {
  const [a = '', b = '', c = ''] = await plan(
    ['Aa', 'Writes `src/one.ts`'],
    ['Bb', 'depends-on: 01-aa.md'],
    ['Cc', 'Writes `src/one.ts`'],
  );
  await expect(specDocuments.reorder(projectId, [b, a, c])).rejects.toThrow(
    'Cannot move Bb before Aa.',
  );
  // Moving Cc before Aa is allowed although both write src/one.ts. The conflict edge just turns
  // round to follow the new order.
  await specDocuments.reorder(projectId, [c, a, b]);
  await specDocuments.list(projectId);
  expect(await edges()).toEqual(['Aa > Bb: manual', 'Cc > Aa: file_conflict']);
  // Bb now lies in the third file, since reordering renumbers the files. Without its front matter
  // the declared edge goes too.
  writeFileSync(join(root, 'specs/03-bb.md'), '# Bb');
  await specDocuments.list(projectId);
  expect(await edges()).toEqual(['Cc > Aa: file_conflict']);
});

test('only what changed is worked out anew', async () => {
  const [a = ''] = await plan(['Aa'], ['Bb', 'after Aa']);
  const first = await graphs.get(projectId);
  expect(await graphs.get(projectId)).toEqual(first);
  markSpec(a, 'running', null);
  const second = await graphs.get(projectId);
  // A status alone raises the revision by one and leaves the edges as they were.
  expect(second).toMatchObject({ revision: first.revision + 1, edges: first.edges });
  expect(second.nodes[0]).toMatchObject({ status: 'running' });
});
