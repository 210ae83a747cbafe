/*
 * Checks how a command line is read as an npm package, how npm command lines are built from a
 * package, and how the package service finds one that is installed. The cases about commands
 * compare plain strings and arrays, and the last one puts a shell script named npm first on PATH,
 * so that the service asks this script for the global folder.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';

import { expect, test, vi } from 'vitest';

import { mcpPackageService } from './mcp-package-service';
import { nameOf, packageCommandFor, packageSpecFromCommand, spawnTarget } from './package-command';

test.each([
  ['npx -y @scope/tool', '@scope/tool', '@scope/tool'],
  ['npx @scope/tool@1.2.3 --root /srv', '@scope/tool@1.2.3', '@scope/tool'],
  ['pnpm dlx some-server', 'some-server', 'some-server'],
  ['C:\\tools\\npx.cmd -y some-server@^2', 'some-server@^2', 'some-server'],
  ['"C:\\my tools\\npx.cmd" -y some-server', 'some-server', 'some-server'],
])('%s runs the package %s', (command, spec, name) => {
  expect(packageSpecFromCommand(command)).toBe(spec);
  expect(nameOf(spec)).toBe(name);
});

// Shell characters stop the first two, python is no runner, the capital letters and the leading
// dots fail the package pattern, "npx -y" has no word left for a package and the empty command has
// no runner.
test.each([
  'npx -y some-server && echo done',
  'npx -y some-server $(whoami)',
  'python server.py',
  'npx -y Some-Server',
  'npx -y ../some-server',
  'npx -y',
  '',
])('"%s" runs no package', async (command) => {
  expect(packageSpecFromCommand(command)).toBeUndefined();
  await expect(mcpPackageService.install(command)).rejects.toThrow('does not run an npm package');
});

test('Windows runs npm through its command interpreter', () => {
  const command = packageCommandFor('uninstall', '@scope/tool@2');
  expect(command.slice(1)).toEqual(['uninstall', '--global', '@scope/tool']);
  expect(spawnTarget(command, 'win32').slice(1)).toEqual(['/d', '/s', '/c', ...command]);
});

test('finds a package also when npm tells of its own next version', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'packages-'));
  mkdirSync(join(folder, 'some-server'));
  writeFileSync(join(folder, 'some-server/package.json'), '{}');
  const npm = `#!/bin/sh\necho "${folder}"\necho "npm notice New version available" >&2\n`;
  writeFileSync(join(folder, 'npm'), npm, { mode: 0o755 });
  vi.stubEnv('PATH', folder + delimiter + process.env['PATH']);
  expect(await mcpPackageService.status('npx some-server')).toMatchObject({ installed: true });
});
