/*
 * Runs language sessions over real files in a temporary folder that each test gets anew. One
 * helper writes to the disk and another hands a text to the session as the editor would, so the
 * tests can set the two against each other. Paths in the helpers count from the temporary folder,
 * even where a session has a root further down or behind a link.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, utimesSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { afterEach, beforeEach, expect, it } from 'vitest';

import { LanguageSession } from './session';

let root: string;
beforeEach(() => void (root = mkdtempSync(join(tmpdir(), 'orvane-language-'))));
afterEach(() => rmSync(root, { recursive: true }));

const at = (path: string) => join(root, path);
function put(path: string, text: string): void {
  mkdirSync(dirname(at(path)), { recursive: true });
  writeFileSync(at(path), text);
}
/** Opens a text in which "|" marks the place that is asked about. */
function open(session: LanguageSession, path: string, marked: string): [string, number] {
  // The mark is taken out before the session sees the text. Nothing before it moves, so its index
  // is the offset to ask about: "u|ser" becomes "user" with offset 1.
  session.update(at(path), marked.replace('|', ''));
  return [at(path), marked.indexOf('|')];
}
/**
 * Shortens each problem to its severity and message, for tests where the place does not matter.
 */
const problems = (session: LanguageSession, path: string) =>
  session.diagnostics(at(path)).map(({ severity, message }) => `${severity}: ${message}`);

it('answers with the texts that the editor has', () => {
  put('src/user.ts', '/** Who it is. */ export const user = { name: "a", age: 1 };\n');
  const session = new LanguageSession(root);
  // This file is never written to the disk; the session knows it from the update alone, while
  // "user.ts" comes from the disk.
  const place = open(session, 'src/main.ts', 'import { user } from "./user";\nuser.|age;');
  expect(session.completions(...place)).toEqual([
    { name: 'age', kind: 'property', sortText: '11' },
    { name: 'name', kind: 'property', sortText: '11' },
  ]);
  const name = open(session, 'src/main.ts', 'import { user } from "./user";\nu|ser;');
  expect(session.hover(...name)).toMatchObject({
    contents: expect.stringContaining('const user'),
    documentation: 'Who it is.',
  });
  // Line and character count from 1: the name begins after 31 characters.
  expect(session.definition(...name)).toEqual([{ path: 'src/user.ts', line: 1, character: 32 }]);

  // The editor's text now hides the file on the disk, which still has "name".
  session.update(at('src/user.ts'), 'export const user = { email: "" };');
  session.update(at('src/main.ts'), 'import { user } from "./user";\nuser.name;');
  // Offsets count from 0 over the whole text: the first line with its break takes 31 characters
  // and "user." five more, which gives 36.
  expect(session.diagnostics(at('src/main.ts'))).toEqual([
    {
      from: 36,
      to: 40,
      message: "Property 'name' does not exist on type '{ email: string; }'.",
      severity: 'error',
    },
  ]);
  // Once closed, the text on the disk counts again, and there the property exists.
  session.close(at('src/user.ts'));
  expect(problems(session, 'src/main.ts')).toEqual([]);
});

it('sees what others change on the disk', () => {
  put('a.ts', 'export const a = 1;');
  const session = new LanguageSession(root);
  session.update(at('b.ts'), 'import { a } from "./a";\nconst text: string = a;');
  expect(problems(session, 'b.ts')).toHaveLength(1);
  put('a.ts', 'export const a = "1";');
  // Sets a time far in the past, so a session that looked only for newer files would miss the
  // change.
  utimesSync(at('a.ts'), 1, 1);
  expect(problems(session, 'b.ts')).toEqual([]);
});

it('takes the script that an import means', () => {
  // Three files come to fit the same import, and each new one must win over those before: the
  // folder's index, then ".tsx", then ".ts".
  put('util/index.ts', 'export const from = "folder";');
  const session = new LanguageSession(root);
  const hover = () =>
    session.hover(...open(session, 'main.ts', 'import { from } from "./util";\nfr|om;'))?.contents;
  expect(hover()).toContain('"folder"');
  put('util.tsx', 'export const from = "tsx";');
  // The helper opens the same text each time. The empty one in between makes that a real change
  // for the session.
  session.update(at('main.ts'), '');
  expect(hover()).toContain('"tsx"');
  put('util.ts', 'export const from = "ts";');
  session.update(at('main.ts'), '');
  expect(hover()).toContain('"ts"');
});

it('calls no module missing where a folder below says what names mean', () => {
  const text = "import { a } from '~/util';\nimport '~/a.css';\nimport { b } from './gone';";
  // The root has no configuration of its own, so names like "~/util" may mean something to the
  // folder below. A relative path that leads nowhere is still reported.
  put('web/tsconfig.json', '{ "compilerOptions": { "paths": { "~/*": ["./src/*"] } } }');
  const session = new LanguageSession(root);
  session.update(at('web/src/main.ts'), text);
  expect(problems(session, 'web/src/main.ts')).toEqual([expect.stringContaining("'./gone'")]);
  // With a configuration at the root its word counts, and it knows nothing of "~". A new session
  // is made to read it.
  put('tsconfig.json', '{}');
  const configured = new LanguageSession(root);
  configured.update(at('web/src/main.ts'), text);
  expect(problems(configured, 'web/src/main.ts')).toContainEqual(
    expect.stringContaining("'~/util'"),
  );
});

it('reads the configuration of the project, or of its parts', () => {
  // This configuration names no files, only a part, so both the files and the strict option must
  // come from the part.
  put('app/tsconfig.json', '{ "files": [], "references": [{ "path": "./tsconfig.app.json" }] }');
  put('app/tsconfig.app.json', '{ "compilerOptions": { "strict": true }, "include": ["src"] }');
  put('app/src/global.d.ts', 'declare const known: string | undefined;');
  put('app/src/main.ts', 'known.length; function f(x) {}');
  const strict = new LanguageSession(at('app'));
  // Nothing was opened here: the text is read from the disk, and "known" is found through the
  // part's "include".
  expect(problems(strict, 'app/src/main.ts')).toEqual([
    "error: 'known' is possibly 'undefined'.",
    "error: Parameter 'x' implicitly has an 'any' type.",
  ]);
  // The one above does not count, and a build that says nothing is not strict.
  const alone = new LanguageSession(at('app/src'));
  alone.update(at('app/src/main.ts'), 'function f(x) {}');
  expect(problems(alone, 'app/src/main.ts')).toEqual([]);
  // A configuration that cannot be parsed is treated like none at all, so its strict parts no
  // longer apply.
  put('app/tsconfig.json', '{ broken');
  const broken = new LanguageSession(at('app'));
  alone.update(at('app/src/main.ts'), 'let x = 1;');
  expect(problems(broken, 'app/src/main.ts')).toEqual([]);
});

it('finds what was begun among very many names, and orders definitions by their distance', () => {
  mkdirSync(at('real'));
  // The session's root is a link, yet the paths it answers with must still be relative to that
  // root.
  symlinkSync('real', at('link'));
  const session = new LanguageSession(at('link'));
  const all = session.completions(...open(session, 'link/a.ts', 'docum|'));
  // The list is cut at 200, so what was typed has to count before the cut or "document" could be
  // lost.
  expect(all).toHaveLength(200);
  expect(all.map(({ name }) => name)).toContain('document');
  session.update(at('link/b.ts'), 'interface Array<T> { b: T }');
  // Neither file imports or exports anything, so both declarations merge with the library's own
  // Array.
  const place = open(session, 'link/a.ts', 'interface Array<T> { a: T }\nlet x: Arr|ay<1>;');
  const paths = session.definition(...place).map(({ path }) => path);
  // The other file of the project comes first, then the one asked from, and then the library's,
  // which lies outside the root and has no path.
  expect(paths.slice(0, 3)).toEqual(['b.ts', 'a.ts', null]);
});
