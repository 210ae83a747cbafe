/*
 * Pins down the decisions made before and around an installation, with plain values in and out:
 * how an address setting is read, which download hosts are accepted, where programs are looked
 * for, how administrator rights are obtained, which script may run and how a failed start is
 * explained. Nothing is downloaded or started, and the platform is passed as an argument, so the
 * Windows cases can run on Linux too.
 */
import { expect, it } from 'vitest';

import {
  LINUX_MANUAL_INSTALL_COMMAND,
  looksLikeOfficialInstallScript,
  planLinuxElevation,
} from './linux-install';
import {
  healthProbeUrls,
  isLocalHost,
  normalizeDaemonUrl,
} from '../providers/runtime/runtime-address';
import {
  describeStartFailure,
  desktopAppCandidates,
  executableCandidates,
} from './runtime-platforms';
import { isTrustedDownloadUrl } from './runtime-publisher';

// Wildcard hosts are for listening, not for calling, so they become 127.0.0.1. A missing port
// becomes 11434, and so does an explicit 80 with http; a path is dropped, and text without a host
// gives undefined.
it.each([
  ['0.0.0.0', 'http://127.0.0.1:11434'],
  ['0.0.0.0:11500', 'http://127.0.0.1:11500'],
  [':11500', 'http://127.0.0.1:11500'],
  [' 11500 ', 'http://127.0.0.1:11500'],
  ['[::]:11434', 'http://127.0.0.1:11434'],
  ['*', 'http://127.0.0.1:11434'],
  ['[::1]', 'http://[::1]:11434'],
  ['localhost', 'http://localhost:11434'],
  ['https://192.168.1.20:8443/base/', 'https://192.168.1.20:8443'],
  ['http://192.168.1.20:80', 'http://192.168.1.20:11434'],
  ['   ', undefined],
  ['http://', undefined],
])('reads the address "%s" of a runtime as %s', (setting, url) => {
  expect(normalizeDaemonUrl(setting)).toBe(url);
});

it('asks "localhost" by its number first', () => {
  expect(healthProbeUrls('http://localhost:11434/')).toEqual([
    'http://127.0.0.1:11434',
    'http://localhost:11434',
  ]);
  expect(healthProbeUrls('http://[::1]:11434')).toEqual(['http://[::1]:11434']);
  expect(
    ['http://[::1]:1', 'http://LOCALHOST', 'http://10.0.0.1', 'none'].map(isLocalHost),
  ).toEqual([true, true, false, false]);
});

// A leading dot alone is not enough: a subdomain of githubusercontent.com needs a name before the
// dot, and ollama.com must be the whole host, not its beginning.
it.each([
  ['https://ollama.com/install.sh', true],
  ['https://objects.githubusercontent.com/a', true],
  ['http://ollama.com/install.sh', false],
  ['https://ollama.com.example.org/install.sh', false],
  ['https://.githubusercontent.com/a', false],
  ['https://githubusercontent.com/a', false],
  ['ollama.com', false],
])('trusts an installer from %s: %s', (url, trusted) => {
  expect(isTrustedDownloadUrl(url)).toBe(trusted);
});

it('looks for programs only below folders that are known', () => {
  const env = { ProgramFiles: 'C:\\Program Files\\' };
  const found = 'C:\\Program Files\\Ollama\\';
  expect(executableCandidates('win32', { env, home: '' })).toEqual([`${found}ollama.exe`]);
  expect(desktopAppCandidates('win32', { env, home: '' })).toEqual([`${found}ollama app.exe`]);
  const user = { env: { USERPROFILE: 'C:\\Users\\ada' }, home: '' };
  expect(executableCandidates('win32', user)[0]).toBe(
    'C:\\Users\\ada\\AppData\\Local\\Programs\\Ollama\\ollama.exe',
  );
  expect(executableCandidates('linux', { env: {}, home: '/home/ada/' }).at(-1)).toBe(
    '/home/ada/.ollama/bin/ollama',
  );
});

// The rows show the precedence: root wins over pkexec, pkexec counts only with a graphical session
// to ask in, and sudo is taken when it needs no password. A lone pkexec leaves nothing but the
// manual command.
it.each([
  [{ isRoot: true, hasPkexec: true, hasGraphicalSession: true }, 'root /bin/sh /s'],
  [{ hasPkexec: true, hasGraphicalSession: true }, 'pkexec pkexec /bin/sh /s'],
  [{ hasPkexec: true, hasFreeSudo: true }, 'sudo-nopasswd sudo -n /bin/sh /s'],
  [{ hasPkexec: true }, 'unavailable'],
])('gets the rights of an administrator with %j', (found, expected) => {
  const none = { isRoot: false, hasPkexec: false, hasFreeSudo: false, hasGraphicalSession: false };
  const plan = planLinuxElevation({ ...none, ...found, script: '/s' });
  const told = plan.mode === 'unavailable' ? [] : [plan.command, ...plan.args];
  expect([plan.mode, ...told].join(' ')).toBe(expected);
  if (plan.mode === 'unavailable')
    expect(plan.reason).toContain(`\n\n  ${LINUX_MANUAL_INSTALL_COMMAND}`);
});

it.each([
  ['#!/usr/bin/env bash', 1100, true],
  ['#!/bin/sh', 1100, true],
  ['#!/bin/zsh', 1100, false],
  ['<!doctype html>', 1100, false],
  ['#!/bin/sh', 999, false],
])('runs a script that begins with "%s" and has %i characters: %s', (first, length, runs) => {
  // The padding sets the full length exactly, so the last row differs from the second in length
  // alone and fails for being too short.
  expect(looksLikeOfficialInstallScript(`${first}\n# installs Ollama`.padEnd(length, '#'))).toBe(
    runs,
  );
});

it('says why the runtime did not start', () => {
  const url = 'http://localhost:11434';
  const taken = 'Error: listen tcp 127.0.0.1:11434: bind: address already in use';
  expect(describeStartFailure('linux', url, taken)).toMatch(/^Something else is already using/);
  expect(describeStartFailure('darwin', url, ' \n')).toMatch(/press "Check again"\.$/);
  // Windows line ends and blank lines are dropped and the last four lines kept, so "1" is missing.
  expect(describeStartFailure('linux', url, '1\r\n2\n\n3\n4\n5\n')).toMatch(
    /\n\nOllama reported:\n2\n3\n4\n5$/,
  );
});
