/*
 * Checks which files a spec is told to write, for many wordings and folder contents, and which
 * Java package is found on disk. Most cases call the path inference with plain strings; the file
 * lists in them are made up and need no real files. Only the package detection works on a
 * temporary folder, which is removed when its test ends.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';

import { expect, it, onTestFinished } from 'vitest';

import { ensureImplementationFiles, inferImplementationPaths } from './implementation-files';
import { detectJavaBasePackage } from './java-package';

it('adds the files that a spec lacks before its requirements', () => {
  const spec = '# Cart\n\n## Goal\nBuy.\n\n## Requirements\n- One\n';
  expect(ensureImplementationFiles(spec, 'Cart')).toBe(
    '# Cart\n\n## Goal\nBuy.\n\n## Implementation Files\n\n- Create or update `src/cart.ts`.\n\n## Requirements\n- One\n',
  );
  expect(ensureImplementationFiles('# Cart', 'Cart')).toMatch(/^# Cart\n\n## Implementation/);
  expect(ensureImplementationFiles('# Заказы', 'Заказы: список')).toContain(
    '`src/заказы-список.ts`',
  );
  // A spec that names a file must come back unchanged, without a second list.
  const named = '# Cart\nWrites `lib/cart.js`.';
  expect(ensureImplementationFiles(named, 'Cart')).toBe(named);
});

// The first row guards against reading "go" as the language, so the default, TypeScript, applies.
// In the last one, "database" brings model and repository, "REST" the controller, and either
// "REST" or "service" the service class.
it.each([
  ['Users go back to the page', ['src/user-login.ts']],
  ['A service written in Go', ['internal/user-login/user-login.go']],
  ['Flask, with tests', ['src/user_login.py', 'tests/test_user_login.py']],
  ['Flask', ['src/user_login.py']],
  ['plain javascript', ['src/user-login.html', 'src/user-login.css', 'src/user-login.js']],
  [
    'A Spring Boot REST service with a database',
    [
      'model/UserLogin',
      'repository/UserLoginRepository',
      'controller/UserLoginController',
      'service/UserLoginService',
    ].map((name) => `src/main/java/com/shop/${name}.java`),
  ],
])('%s: %j', (context, paths) => {
  expect(inferImplementationPaths(context, 'User Login', 'com/shop')).toEqual(paths);
});

// Two PHP files outnumber one script in the first row. In the third, Python has more files, but
// the text says Vue and a Vue file is there, so the word decides. Ruby is found by its files
// alone.
it.each([
  ['Keep what people buy', '', ['src/Cart.php', 'public/app.js', 'lib/Tax.php'], 'src/Cart.php'],
  ['People react to messages', '', ['app.py'], 'src/cart.py'],
  ['A page in Vue', '', ['main.py', 'api/cart.py', 'web/App.vue'], 'src/components/Cart.vue'],
  ['Its javascript', 'A shop in Rust', [], 'src/cart.rs'],
  ['People react to messages', 'On Node', [], 'src/cart.js'],
  ['Keep it', 'A .NET service', [], 'src/Cart.cs'],
  ['Keep it', '', ['lib/a.rb'], 'src/cart.rb'],
])('%s, %j, among %j: %s', (text, hint, files, path) => {
  const spec = ensureImplementationFiles(text, 'Cart', hint, { files });
  expect(/`(.*)`/.exec(spec)?.[1]).toBe(path);
});

it('gives specs about tests nothing but tests', () => {
  expect(inferImplementationPaths('A React app', 'Login tests', '')).toEqual([
    'src/features/login-tests/login-tests.test.tsx',
  ]);
});

it('keeps to the package of the Java sources that are there', async () => {
  const root = mkdtempSync(join(tmpdir(), 'java-'));
  onTestFinished(() => rmSync(root, { recursive: true }));
  const write = (path: string, text = '') => {
    const file = join(root, 'src/main/java', path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text);
  };
  expect(await detectJavaBasePackage(root)).toBeNull();
  write('com/acme/shop/web/A.java');
  write('com/acme/shop/service/B.java');
  expect(await detectJavaBasePackage(root)).toBe('com.acme.shop');
  // The package of the main class is taken as declared, so "web" is not trimmed here, unlike a
  // layer at the end of a shared path.
  write('com/acme/shop/web/Main.java', 'package com.acme.shop.web;\n@SpringBootApplication');
  expect(await detectJavaBasePackage(root)).toBe('com.acme.shop.web');
});
