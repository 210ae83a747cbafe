/*
 * Checks the expansion by two means: a real `/bin/sh` prints the expanded words, which tests the
 * quoting with a folder full of quotes, blanks and `$`, and plain comparisons cover what stays
 * unexpanded and the Windows form, which runs on any system because the flag is passed in.
 */
import { execFileSync } from 'node:child_process';

import { expect, test } from 'vitest';

import { expandSkillFolders } from './skill-folder-path';

const expand = (command: string, folder: string, isWindows = false) =>
  expandSkillFolders(command, (name) => (name === 'gone' ? undefined : folder), isWindows);

test
  .runIf(process.platform !== 'win32')
  .each(['${SKILL_DIR}/a', '"${SKILL_DIR}/a"', `'\${SKILL_DIR}/a'`, `"it's" \${SKILL_DIR:any}/a`])(
  'a shell sees one path in %s',
  (words) => {
    const folder = `/x/$(echo no) "it's" \\ \`id\`; $HOME`;
    const command = `printf '%s\\n' ${expand(words, folder)}`;
    const printed = execFileSync('/bin/sh', ['-c', command]).toString();
    // The fourth case prints two lines, `it's` and then the path, so the last one counts.
    expect(printed.trimEnd().split('\n').at(-1)).toBe(`${folder}/a`);
  },
);

test('what cannot be written safely stays as it is', () => {
  expect(expand('sh ${SKILL_DIR:gone}/a', '/x')).toBe('sh ${SKILL_DIR:gone}/a');
  expect(expand('echo "$(cat ${SKILL_DIR}/a)"', '/x y')).toContain('${SKILL_DIR}');
  expect(expand('echo "$(cat ${SKILL_DIR}/a)"', '/x')).toBe('echo "$(cat /x/a)"');
  expect(expand('type ${SKILL_DIR}\\a', 'C:\\My Skills', true)).toBe('type "C:\\My Skills"\\a');
  expect(expand('type ${SKILL_DIR}\\a', 'C:\\%PATH%', true)).toContain('${SKILL_DIR}');
});
