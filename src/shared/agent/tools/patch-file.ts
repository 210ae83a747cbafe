/*
 * Declares the action that replaces one passage of a file; the passages themselves stay out of its
 * texts, which give only their sizes.
 */
import { agentTool, ALL_FILE_CHANGES } from '../agent-tool';

export const patchFile = agentTool({
  fields: ['path', 'old_str', 'new_str'],
  effect: 'changes',
  needs: ['path', 'old_str', 'new_str'],
  isForFiles: true,
  offered: 'usually',
  label: 'Edit files',
  icon: 'edit',
  forModel:
    '{"action":"patch_file","path":"src/a.ts","old_str":"…","new_str":"…"} replaces one passage. Copy "old_str" verbatim from the file, with enough lines around it to be unique.',
  title: ({ path = '' }) => `Edit ${path}`,
  describe: ({ path = '', old_str: old = '', new_str: replacement = '' }) =>
    `patching "${path}" (${old.length}→${replacement.length} chars)`,
  // Lengths stand for the two passages: replacing "abc" with "de" gives the path, 3 and 2, which
  // keeps the values small even for long passages.
  sameAs: ({ path, old_str: old = '', new_str: replacement = '' }) => [
    path,
    old.length,
    replacement.length,
  ],
  approval: { icon: 'edit', title: 'Edit this file?', similar: () => ALL_FILE_CHANGES },
});
