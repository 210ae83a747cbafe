/*
 * Builds the user message for the engineering requests, from analysis to summary. Each function is
 * pure: it puts the context first, then the material it was given, and the instruction last, with
 * a blank line between the parts. The requests that want file changes share one JSON shape, so
 * their answers can be read alike. The context goes in as it is, and an empty one would leave a
 * blank line at the start.
 */
import { prompt, section } from './messages';

const ONLY_JSON = 'Respond with ONLY JSON of this exact shape:';
/**
 * Text for the model to imitate, not a schema that is checked here. The coding prompt replaces the
 * words "full file contents" in it, so rewording them here would make that replacement do nothing,
 * without an error.
 */
const EDITS_SHAPE =
  '{"summary":"string","edits":[{"path":"relative/path","action":"create|modify|delete","contents":"full file contents"}]}';

export const ANALYSIS_PROMPT = (requirement: string, context: string) =>
  prompt(
    context,
    section('User Requirement', requirement),
    section(
      'Instruction',
      'Analyse the requirement: clarify intent, list assumptions, constraints and acceptance criteria. Respond in concise markdown.',
    ),
  );

/**
 * Takes no requirement of its own, so the context must already contain the one that the
 * instruction speaks of.
 */
export const PLANNING_PROMPT = (context: string) =>
  prompt(
    context,
    section(
      'Instruction',
      'Create a concise, ordered implementation plan (markdown bullet list) describing how to satisfy the user requirement in this repository. Focus on concrete, verifiable steps.',
    ),
  );

/**
 * Asks for a bare array on purpose: an answer such as {"tasks":[...]} is read as no tasks at all
 * by the operation that uses this.
 */
export const TASK_PROMPT = (context: string) =>
  prompt(
    context,
    section(
      'Instruction',
      'Break the implementation plan into discrete engineering tasks.',
      'Respond with ONLY a JSON array of objects with this exact shape:',
      '[{"id":"string","title":"string","description":"string","priority":"low|medium|high","estimatedComplexity":"low|medium|high"}]',
    ),
  );

/**
 * In the shape shown to the model, the contents become "full file contents (empty for delete)",
 * since a deleted file has none to give. `replace` returns a new string, so the other prompts keep
 * the plain shape.
 */
export const CODING_PROMPT = (taskDescription: string, context: string) =>
  prompt(
    context,
    section('Task To Implement', taskDescription),
    section(
      'Instruction',
      'Generate the file changes needed to implement this task.',
      ONLY_JSON,
      EDITS_SHAPE.replace('full file contents', 'full file contents (empty for delete)'),
      'Paths must be relative to the repository root. Provide the COMPLETE contents for created/modified files.',
    ),
  );

export const FIX_PROMPT = (errors: string, context: string) =>
  prompt(
    context,
    section('Build Errors', errors),
    section(
      'Instruction',
      'Fix the build errors above.',
      ONLY_JSON,
      EDITS_SHAPE,
      'Only change what is necessary to make the build pass.',
    ),
  );

/**
 * `||` catches an empty manifest as well as an omitted one, so both give the model the sentence
 * instead of an empty fence. The empty strings among the lines become blank lines.
 */
export const DEPENDENCY_FIX_PROMPT = (errors: string, context: string, manifest = '') =>
  prompt(
    context,
    section(
      'Dependency Manifest (current contents)',
      '```',
      manifest || 'Not found — analyse the error output directly.',
      '```',
    ),
    section('Dependency Resolution Errors', errors),
    section(
      'Instruction',
      'The build failed because of a dependency resolution error (e.g. npm ERESOLVE, pip conflict, peer mismatch). Command-line workarounds (--legacy-peer-deps, --force, clearing the lock file) were already tried and did not fully resolve it. Fix the conflict by editing the dependency manifest (package.json, requirements.txt, Cargo.toml and the like).',
      '',
      'Strategy:',
      '1. Read the exact conflicting packages and versions from the error output.',
      '2. Find the version constraint in the manifest that is incompatible with the peer requirements.',
      '3. Change it to a range that satisfies the peer requirement and stays compatible with the rest of the project.',
      '4. When a devDependency is involved, prefer adjusting it over production dependencies.',
      '5. Add no flags or shell workarounds, only file edits.',
      '',
      ONLY_JSON,
      EDITS_SHAPE,
      'Provide COMPLETE file contents for any modified manifest. Preserve all existing fields exactly — only change the conflicting version strings.',
    ),
  );

export const SUMMARY_PROMPT = (context: string) =>
  prompt(
    context,
    section(
      'Instruction',
      'Summarise what was implemented, the outcome of build verification, and any follow-ups. Respond in concise markdown.',
    ),
  );
