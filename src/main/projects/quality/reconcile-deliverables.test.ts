/*
 * Checks how the file list in a spec is rewritten after a build, and when it is left alone, by
 * comparing whole texts.
 */
import { expect, test } from 'vitest';

import { reconcileSpecDeliverables } from './reconcile-deliverables';

const reconcile = (content: string, producedFiles: string[], existingListed: string[] = []) =>
  reconcileSpecDeliverables({
    content,
    producedFiles,
    existingListed,
    reconciledAt: '2026-02-03T04:05:06Z',
  });

const NOTE =
  '> Reconciled by Orvane on 2026-02-03: the build met this specification with the files below, so this list was updated to match.';

test('files that were not built give way to those that were, and other text stays', () => {
  const spec = `# Sum

## Implementation Files

Keep them small.

- \`src/sum.js\` adds two numbers.
- \`src/add.js\`

## Acceptance Criteria

- Adds


- Tested
`;
  // The backslash path is normalised, `out/x.js` is dropped as build output, and `src/sum.js`
  // stays because it exists.
  const once = reconcile(spec, ['src\\math.js', 'out/x.js'], ['src/sum.js']);
  expect(once).toBe(
    spec
      .replace('Keep them', `${NOTE}\n\nKeep them`)
      .replace('- `src/add.js`\n', '\n- `src/math.js`\n'),
  );
  // The next time, the old note goes.
  expect(reconcile(once ?? '', ['src/math.js'], ['src/sum.js'])).toBe(once);
});

test('a section about other files keeps its text', () => {
  const upload = '### File upload\n\n- Users drop pictures.\n';
  // The upload section lists no files, so a new section goes in front of it, with a heading of the
  // same level.
  expect(reconcile(`# Pictures\n\n${upload}`, ['src/a.js'])).toBe(
    `# Pictures\n\n### Implementation Files\n\n${NOTE}\n\n- \`src/a.js\`\n\n${upload}`,
  );
  expect(reconcile('# A', ['src/a.js'])).toBe(
    `# A\n\n## Implementation Files\n\n${NOTE}\n\n- \`src/a.js\`\n`,
  );
});

test('what would not read back as it was built changes nothing', () => {
  // Both paths lie in folders that never count as delivered, so nothing remains to list.
  expect(reconcile('# A', ['specs/a.md', '.orvane/x.json'])).toBeNull();
  // The sentence is no list item and is kept, but it names `src/b.js`, which was not built.
  expect(reconcile('## Files\n\nWrite `src/b.js`.\n', ['src/a.js'])).toBeNull();
});
