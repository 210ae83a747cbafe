/*
 * Applies one find-and-replace patch to a workspace file and answers with what the model reads
 * next. The path is checked before the file is read; then the old text is looked for as written,
 * and after that without copied line numbers. The result goes back into the file's own encoding
 * and on to applyChange. A failed search answers with the short file itself or with the passage
 * most like the wanted one. Text shown whole and lines newly written are noted in seenFiles, on
 * which write_file relies later.
 */
import { logAgent } from '../../log-agent';
import { safeResolve } from '../../safe-resolve';
import type { AgentTool } from '../../tool';
import { observe } from '../outcome';
import { applyChange, assertChangeable } from './changes';
import { similarLines } from './similar-lines';
import { applyStrReplace, type Replacement } from './str-replace';
import { readTextFile } from './text-file';

/** The model reads 4,000 characters, the reason included. */
const MAX_SHOWN = 3500;

export const patchFile: AgentTool = async (run) => {
  const { context, root, action, seenFiles } = run;
  const { path, old_str: old, new_str: replacement } = action;
  if (!path) return observe('patch_file requires "path".');
  // Only undefined is refused here: an empty old_str is a full write if the file is blank, and an
  // empty new_str removes the passage.
  if (old === undefined) return observe('patch_file requires "old_str".');
  if (replacement === undefined) return observe('patch_file requires "new_str".');
  // A patch that fails shows the model what stands in the file.
  const place = safeResolve(root, path);
  await assertChangeable(run, path);
  const file = await readTextFile(place);
  if (!file) return observe(`File not found: ${path}. Use write_file to create it.`);
  const fail = (why: string) => observe(`patch_file failed: ${why}`);
  if (file.isCut) return fail(`${path} is too large. Change it with run_command.`);

  if (old === '') {
    if (file.text.trim()) {
      return fail(
        `"old_str" was empty, so there is nothing to replace. ${path} already has content — put the exact existing text you want to change into "old_str", or use write_file to replace the whole file.`,
      );
    }
    const written = await applyChange(run, { path, contents: replacement, action: 'create' });
    if (written.failure) return fail(written.failure);
    logAgent(context, 'edit', 'Changed file', `${path} (${replacement.length} chars)`);
    return observe(
      `Wrote ${path}. The file was empty, so the patch was applied as a full write. Use write_file when creating content.`,
      written.changed ? 1 : 0,
    );
  }

  // Models write line feeds alone. The file gets its own line endings back.
  const unify = (text: string) => (old.includes('\r') ? text : text.replaceAll('\r\n', '\n'));
  const text = unify(file.text);
  const isWindowsFile = text !== file.text;
  const wanted = isWindowsFile ? unify(replacement) : replacement;
  // Only undefined leads to the second attempt. A passage found in several places is reported as
  // ambiguous at once.
  const result = applyStrReplace(text, old, wanted) ?? replaceNumbered(text, old, wanted);
  if (!result) {
    const isWhole = text.length <= MAX_SHOWN;
    // The answer below carries the whole text, so all its lines count as seen from here on.
    if (isWhole) seenFiles.noteAll(place, text);
    const outcome = fail(
      `"old_str" was not found in ${path}. It was searched for exactly and with whitespace normalised, so it is not present as written — most often it was copied from a read taken before an earlier edit.\n\n${
        isWhole
          ? `Current contents of ${path} (copy "old_str" from here verbatim, or send the finished file with write_file):\n${text}`
          : describeSimilar(path, text, old)
      }`,
    );
    // Of a longer file the model would send only what it has seen.
    return isWhole ? { ...outcome, obstacle: 'unmatched' } : outcome;
  }
  if ('ambiguous' in result) {
    return fail(
      `"old_str" matched ${result.ambiguous} locations in ${path}. Provide more surrounding context so the match is unique.`,
    );
  }
  if (result.text === text) {
    return observe(
      `patch_file produced identical content for ${path}; no workspace change was made.`,
    );
  }
  // encode gives undefined when the text as read does not turn back into the same bytes, since
  // saving it would then alter parts that the patch never touched.
  const contents = file.encode(result.text);
  if (!contents) return fail(`${path} is not a text file. Change it with run_command.`);
  const { failure } = await applyChange(run, { path, contents, action: 'create' });
  if (failure) return fail(failure);
  // Adds just the lines that the patch brought in. Others that the agent has not read stay unknown
  // to write_file.
  seenFiles.noteChange(place, text, result.text);
  const sizes = `${old.length} → ${replacement.length} chars`;
  logAgent(context, 'edit', 'Patched file', `${path} (${sizes})`);
  return observe(`Patched ${path}.`, 1);
};

function describeSimilar(path: string, text: string, old: string): string {
  const { from, lines } = similarLines(text, old, MAX_SHOWN);
  if (lines.length === 0) return `Read the place in ${path} again.`;
  return `What resembles it most in ${path} are lines ${from} to ${from + lines.length - 1} (copy "old_str" from here verbatim):\n${lines.join('\n')}`;
}

/**
 * Takes at most one space after the colon, so the line keeps its own indentation: "12:   x"
 * becomes "  x".
 */
const NUMBER = /^\s*(\d+):(?: |$)/;

/** Parts of files are shown with the numbers of their lines, which models copy into patches. */
function replaceNumbered(text: string, old: string, replacement: string): Replacement {
  const lines = old.replace(/\n$/, '').split('\n');
  const first = Number(NUMBER.exec(lines[0] ?? '')?.[1]);
  // The numbers must rise by one: 12, 13, 14 pass, but 12, 14 do not. Without a number, first is
  // NaN, which equals nothing, so ordinary text leaves here.
  if (!lines.every((line, index) => Number(NUMBER.exec(line)?.[1]) === first + index)) {
    return undefined;
  }
  const bare = lines.map((line) => line.replace(NUMBER, '')).join('\n');
  // A table of numbers looks the same. What was read are whole lines.
  if (!`\n${text}`.includes(`\n${bare}`)) return undefined;
  // The old text lost its last line feed as well, so the one in the file stays where it is.
  const added = replacement.replace(/\n$/, '').split('\n');
  const isCopied = (line: string) => {
    const number = Number(NUMBER.exec(line)?.[1]);
    return number >= first && number < first + lines.length + added.length;
  };
  const wanted = added.map((line) => (isCopied(line) ? line.replace(NUMBER, '') : line)).join('\n');
  return applyStrReplace(text, bare, wanted);
}
