/*
 * Checks the way from a command line or a build output to the name of the missing tool, and from
 * that name to the finished guide.
 */
import { expect, it } from 'vitest';

import {
  commandTool,
  prerequisiteForTool,
  prerequisiteFromOutput,
  renderPrerequisite,
} from './prerequisites';

// A quoted path loses its quotes and its extension but keeps its folders, and an empty line gives
// an empty name.
it.each([
  ['npx tsc --noEmit', 'npx'],
  [' "C:\\tools\\NPM.cmd" install', 'c:\\tools\\npm'],
  ['./mvnw -B -q compile', './mvnw'],
  ['', ''],
])('the tool of %j is %j', (line, tool) => expect(commandTool(line)).toBe(tool));

// In the case with two missing commands, tsc comes first and has no guide, so nothing is returned
// although node has one.
it.each([
  ['bash: cargo: command not found', 'cargo'],
  ['> build\n> vite build\n\n/bin/sh: 1: pnpm: not found', 'pnpm'],
  ["'NPM.CMD' is not recognized as an internal or external command", 'npm'],
  ['Error: spawn java ENOENT', 'java'],
  // Only the first that is missing counts.
  ['sh: 1: tsc: not found\nsh: 1: node: not found', undefined],
  ['404: not found', undefined],
])('%j misses %j', (output, tool) => {
  expect(prerequisiteFromOutput(output, 'linux')?.tool).toBe(tool);
});

// "Yarn" is lowered before the lookup, and being a key of the Corepack versions it gets the fourth
// step.
it('guides the user to the tool', () => {
  const block = prerequisiteForTool('Yarn', 'Command: yarn install', 'win32');
  expect(block && renderPrerequisite(block)).toBe(`Node.js toolchain required

The build needs yarn, but it is not available on this machine PATH.

Setup guide:
1. Install Node.js LTS from https://nodejs.org/en/download
2. Close and reopen Orvane so it receives the updated PATH.
3. Open a terminal and run: node -v
4. Run: corepack enable && corepack prepare yarn@stable --activate

Verify with: yarn -v

Orvane stopped before AI repair because installing local build tools must be done on the machine, not by the model.`);
});
