/*
 * Judges a finished spec from what lies on disk, the list of changed paths and the recorded
 * command results, and turns that into one assurance record. `verifySpecCompletion` first sends
 * the changed and expected paths through a single `Workspace`, which collects the paths it
 * refuses. Helper functions then each weigh one aspect and return checks with a pass flag and a
 * detail, and `statusOf` and `summaryOf` reduce that list to a verdict and a sentence. The lookups
 * must come before the checks are built, because the first check reads the refusals gathered so
 * far. Commands are not run here; their recorded exit codes are what counts.
 */
import { hash } from 'node:crypto';
import type { Stats } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';

import type {
  ProjectSpec,
  SpecAssuranceResult,
  SpecCompletionContract,
} from '#shared/records/project';
import type { WorkspaceOutputState } from '#shared/worker-calls/scan';
import { isImplementationFile } from '#shared/implementation-files';

import { resolveInWorkspace } from '../../security/path-guard';
import { normalizeRelativePath } from './expected-paths';
import { isJsonText } from './json-text';
import { commandSatisfies } from './verification-commands';

type Check = SpecAssuranceResult['checks'][number];
type ChangedFile = SpecAssuranceResult['changedFiles'][number];

interface CompletionEvidence {
  readonly contract: SpecCompletionContract;
  readonly workspaceRoot: string;
  /** What the folder held when the agent had ended. */
  readonly after: WorkspaceOutputState;
  /**
   * Paths may come repeated, unsorted or empty; they are normalized, deduplicated and sorted
   * before use.
   */
  readonly changedFiles: readonly string[];
  /** The files that the spec asks to delete. */
  readonly filesToRemove?: readonly string[];
  /** Whether these are from the build of an older text, and the agent changed nothing. */
  readonly isUnchanged?: boolean;
  readonly commandEvidence: readonly {
    readonly command: string;
    readonly exitCode: number;
    readonly outputSummary?: string;
  }[];
  /**
   * Keyed by spec id. A dependency without an entry counts as unfinished, since only the status
   * `done` releases it.
   */
  readonly dependencyStatuses: ReadonlyMap<string, ProjectSpec['status']>;
  /** Commands that cannot run here, each with the reason. */
  readonly unrunnableCommands?: ReadonlyMap<string, string>;
}

/**
 * Counts paths of every kind: the list is cut to 250 before files that are not code are passed
 * over.
 */
const MAX_SYMBOL_SCAN_FILES = 250;
/**
 * A larger code file is not searched, so a symbol that stands only there is reported as missing.
 */
const MAX_SYMBOL_SCAN_BYTES = 1_000_000;
/** Parsing a larger file would hold everything else up. */
const MAX_JSON_BYTES = 8 * 1024 * 1024;
const MAX_DETAIL_LENGTH = 4000;
/**
 * Limits the listed paths, not the counts. With 250 changed files the detail still says 250, while
 * `paths` holds the first 100.
 */
const MAX_CHECK_PATHS = 100;

/** Looks whether the folder holds what a spec asks for, whatever the agent says. */
export async function verifySpecCompletion({
  contract,
  workspaceRoot,
  after,
  changedFiles: given,
  filesToRemove = [],
  isUnchanged = false,
  commandEvidence,
  dependencyStatuses,
  unrunnableCommands = new Map(),
}: CompletionEvidence): Promise<SpecAssuranceResult> {
  const folder = new Workspace(workspaceRoot);
  const changedPaths = [...new Set(given.map(normalizeRelativePath).filter(Boolean))].sort();
  const changed: ChangedFile[] = [];
  for (const path of changedPaths) {
    // A null means the path was refused or its file could not be read. It then stays in
    // `changedPaths` but is absent from `changed`, so the two lists can differ in length.
    const file = await folder.changedFile(path, after);
    if (file) changed.push(file);
  }
  const expected = contract.expectedPaths.map(({ path }) => path);
  // The result is dropped on purpose: the call lets `folder.rejected` learn of expected paths
  // outside the workspace before `isolation` reads it.
  for (const path of expected) await folder.find(path);

  // The shortened copy is both what gets stored and what `commands` matches against. An empty
  // summary is replaced by the exit code, as a missing one is.
  const evidence = commandEvidence.map(({ command, exitCode, outputSummary }) => ({
    command: command.slice(0, 500),
    exitCode,
    outputSummary: (outputSummary || `Exited with code ${exitCode}`).slice(0, 1000),
  }));
  // Changed files come first, so they take precedence when `symbols` cuts the list. The set keeps
  // a deliverable that was also changed from being read twice.
  const outputPaths = [...new Set([...changed.map(({ path }) => path), ...expected])];
  const waitingFor = contract.dependencies.filter(
    ({ specId }) => dependencyStatuses.get(specId) !== 'done',
  );
  const checks = [
    isolation(folder.rejected, changedPaths.length + expected.length),
    ...durableChanges(contract, changedPaths, changed, filesToRemove),
    ownership(expected, changedPaths),
    await deliverables(folder, expected),
    await jsonSyntax(folder, outputPaths),
    check('dependencies', 'Earlier specification dependencies are verified', {
      passed: waitingFor.length === 0,
      detail:
        waitingFor.length > 0
          ? `Waiting for: ${waitingFor.map(({ title }) => title).join(', ')}`
          : `${contract.dependencies.length} earlier specification(s) verified.`,
    }),
    await symbols(folder, contract, outputPaths),
    ...commands(contract, evidence, unrunnableCommands),
    traceability(contract),
    ...(isUnchanged ? [UNCHANGED] : []),
  ];
  const status = statusOf(checks);
  return {
    version: 1,
    contractId: contract.contractId,
    status,
    decidedAt: new Date().toISOString(),
    workspaceFingerprint: fingerprintOf(after),
    changedFiles: changed,
    commandEvidence: evidence,
    checks,
    summary: summaryOf(status, checks, changed.length, waitingFor.length),
  };
}

/** The project's folder. It gives out nothing from elsewhere, and remembers who asked for it. */
class Workspace {
  /**
   * Shared by the checks of one verification. `find` adds a path once, however many checks ask for
   * it.
   */
  readonly rejected: string[] = [];

  constructor(private readonly root: string) {}

  /**
   * Tells two failures apart. A path that cannot be resolved inside the root gives null and is
   * recorded as rejected; one that resolves but cannot be looked up gives `stats: null`, which
   * callers treat as missing.
   */
  async find(path: string): Promise<{ place: string; stats: Stats | null } | null> {
    try {
      const place = resolveInWorkspace(this.root, path);
      return { place, stats: await stat(place).catch(() => null) };
    } catch {
      if (!this.rejected.includes(path)) this.rejected.push(path);
      return null;
    }
  }

  async changedFile(path: string, after: WorkspaceOutputState): Promise<ChangedFile | null> {
    const found = await this.find(path);
    if (!found) return null;
    const { place, stats } = found;
    // A deleted file is still a change, so it is reported with `exists: false` instead of being
    // dropped. A directory at that path is reported the same way.
    if (!stats?.isFile()) return { path, exists: false, sizeBytes: 0, contentHash: '' };
    try {
      // The hash already taken in `after` is preferred; the file is read only when that state has
      // no entry for the path.
      const contentHash = after.get(path) ?? hash('sha256', await readFile(place));
      return { path, exists: true, sizeBytes: stats.size, contentHash };
    } catch {
      // The file was there for `stat` but could not be read. Recording it as rejected makes the
      // mandatory `workspace_paths` check fail, so the file does not vanish from the result
      // unnoticed.
      this.rejected.push(path);
      return null;
    }
  }

  /** The text of a file up to that size; null when there is none to be read. */
  async text(path: string, maxBytes: number): Promise<string | null> {
    const found = await this.find(path);
    if (!found?.stats?.isFile() || found.stats.size > maxBytes) return null;
    return readFile(found.place, 'utf8').catch(() => null);
  }
}

/**
 * Builds a check that is mandatory by default: `...outcome` is spread after `mandatory: true`, so
 * a caller can pass `mandatory: false`. The detail and paths are cut to their limits, and `paths`
 * is left out altogether when it is empty.
 */
function check(
  id: string,
  label: string,
  { paths, detail, ...outcome }: Pick<Check, 'passed' | 'detail' | 'paths'> & Partial<Check>,
): Check {
  return {
    id,
    label,
    mandatory: true,
    ...outcome,
    detail: detail.slice(0, MAX_DETAIL_LENGTH),
    ...(paths?.length && { paths: paths.slice(0, MAX_CHECK_PATHS) }),
  };
}

/**
 * The count adds both lists, so a path that is changed and also expected counts twice.
 */
const isolation = (rejected: readonly string[], count: number): Check =>
  check('workspace_paths', 'All evidence paths stay inside the project workspace', {
    passed: rejected.length === 0,
    detail:
      rejected.length > 0
        ? `Rejected unsafe or invalid paths: ${rejected.join(', ')}`
        : `${count} path(s) passed workspace isolation.`,
    paths: rejected,
  });

function durableChanges(
  { requiresFileChanges }: SpecCompletionContract,
  changedPaths: readonly string[],
  changed: readonly ChangedFile[],
  filesToRemove: readonly string[],
): Check[] {
  // The length test is needed because `every` is true for an empty list, which would make a build
  // without changes look like a removal. One deleted file that is not in `filesToRemove` is enough
  // to make this false.
  const isRemoval =
    changed.length > 0 &&
    changed.every(({ path, exists }) => !exists && filesToRemove.includes(path));
  const filled = changed.filter(({ exists, sizeBytes }) => exists && sizeBytes > 0).length;
  return [
    check('persisted_changes', 'Implementation produced durable file changes', {
      passed: !requiresFileChanges || changedPaths.length > 0,
      detail:
        changedPaths.length > 0
          ? `${changedPaths.length} implementation file change(s) persisted.`
          : 'No implementation files were created, modified, or deleted.',
      paths: changedPaths,
    }),
    check(
      'non_empty_output',
      'Persisted output contains implementation files, not empty directories',
      {
        passed: !requiresFileChanges || filled > 0 || isRemoval,
        detail: isRemoval
          ? 'The files that the specification asks to delete are gone.'
          : filled > 0
            ? `${filled} changed file(s) contain persisted content.`
            : 'Changed paths contain no non-empty implementation file.',
        paths: changed.map(({ path }) => path),
      },
    ),
  ];
}

/**
 * Passes as soon as one declared path was changed; further files are listed but do not fail it.
 * With `src/a.ts` declared and `src/A.ts` and `README.md` changed, `own` is 1 and `others` holds
 * `README.md`. Case is ignored on both sides.
 */
function ownership(expected: readonly string[], changedPaths: readonly string[]): Check {
  const declared = new Set(expected.map((path) => normalizeRelativePath(path).toLowerCase()));
  const others = changedPaths.filter((path) => !declared.has(path.toLowerCase()));
  const own = changedPaths.length - others.length;
  const describe = () => {
    if (declared.size === 0) return 'The specification declares no canonical implementation paths.';
    if (own === 0) {
      return `None of the changed files match this specification's declared paths: ${[...declared].join(', ')}`;
    }
    return others.length > 0
      ? `${own} declared deliverable(s) changed with ${others.length} supporting file change(s): ${others.join(', ')}`
      : `${own} changed file(s) match the specification's declared paths.`;
  };
  return check(
    'declared_file_ownership',
    'Implementation changes include a declared specification deliverable',
    { passed: declared.size === 0 || own > 0, detail: describe(), paths: others },
  );
}

/**
 * Holds for expected paths whether or not this build changed them. Each path adds at most one
 * problem, the first that applies: outside, missing, not a file, empty.
 */
async function deliverables(folder: Workspace, expected: readonly string[]): Promise<Check> {
  const problems: string[] = [];
  for (const path of expected) {
    const found = await folder.find(path);
    if (!found) problems.push(`${path} is outside the workspace`);
    else if (!found.stats) problems.push(`${path} is missing`);
    else if (!found.stats.isFile()) problems.push(`${path} is not a file`);
    else if (found.stats.size === 0) problems.push(`${path} is empty`);
  }
  const kept =
    expected.length > 0
      ? `${expected.length} expected deliverable(s) verified.`
      : 'The specification names no exact output paths; durable-change evidence is authoritative.';
  return check('expected_deliverables', 'Explicitly named deliverables exist and contain data', {
    passed: problems.length === 0,
    detail: problems.join('; ') || kept,
    paths: expected,
  });
}

async function jsonSyntax(folder: Workspace, paths: readonly string[]): Promise<Check> {
  const invalid: string[] = [];
  for (const path of paths.filter((each) => /\.json$/i.test(each))) {
    const found = await folder.find(path);
    // A missing file, a directory or a file over the limit is skipped here and not called invalid
    // JSON. A path outside the workspace goes on, gets null from `text`, and is listed as invalid.
    const isReadable = found?.stats?.isFile() ? found.stats.size <= MAX_JSON_BYTES : !found;
    if (!isReadable) continue;
    const text = await folder.text(path, MAX_JSON_BYTES);
    if (text === null || !isJsonText(path, text)) invalid.push(path);
  }
  return check('structured_file_syntax', 'Changed JSON deliverables are syntactically valid', {
    passed: invalid.length === 0,
    detail:
      invalid.length > 0
        ? `Invalid JSON: ${invalid.join(', ')}`
        : 'All applicable JSON files parsed successfully.',
    paths: invalid,
  });
}

async function symbols(
  folder: Workspace,
  { requiredSymbols }: SpecCompletionContract,
  paths: readonly string[],
): Promise<Check> {
  // Starts with each required name once and shrinks as files are read, so the names may be spread
  // over several files and the loop can stop early.
  let missing = [...new Set(requiredSymbols.map(({ name }) => name))];
  for (const path of paths.slice(0, MAX_SYMBOL_SCAN_FILES)) {
    if (missing.length === 0) break;
    const isCode = isImplementationFile(path);
    const text = isCode ? await folder.text(path, MAX_SYMBOL_SCAN_BYTES) : null;
    if (text) missing = missing.filter((name) => !hasWord(text, name));
  }
  const located =
    requiredSymbols.length > 0
      ? `${requiredSymbols.length} required symbol(s) located.`
      : 'The specification names no exact code symbols.';
  // Not mandatory: a name that is not found lowers the verdict to `partially_verified` at most.
  return check(
    'required_symbols',
    'Explicitly required symbols are present in implementation files',
    {
      mandatory: false,
      passed: missing.length === 0,
      detail: missing.length > 0 ? `Could not locate: ${missing.join(', ')}` : located,
    },
  );
}

/**
 * Finds the word only where no letter, digit, `_` or `$` touches it. For `run` in `rerun(run)`,
 * the hit at 2 follows an `e` and is passed over; the hit at 6 stands between brackets and counts.
 * At either end of the text `charAt` gives an empty string, which is no word part.
 */
function hasWord(text: string, word: string): boolean {
  const isPart = (character: string) => /[\w$]/.test(character);
  for (let at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + 1)) {
    if (!isPart(text.charAt(at - 1)) && !isPart(text.charAt(at + word.length))) return true;
  }
  return false;
}

function commands(
  { verificationCommands: required }: SpecCompletionContract,
  evidence: SpecAssuranceResult['commandEvidence'],
  unrunnable: ReadonlyMap<string, string>,
): Check[] {
  const succeeded = evidence.filter(({ exitCode }) => exitCode === 0);
  // A required command is open until a recorded run with exit code 0 satisfies it; a failed run
  // does not cancel an earlier or later success.
  const open = required.filter(
    (wanted) => !succeeded.some(({ command }) => commandSatisfies(command, wanted)),
  );
  const blocked = open.filter((command) => unrunnable.has(command));
  const failing = open.filter((command) => !unrunnable.has(command));
  // Used only when nothing is failing, so required minus blocked is the number that passed. With
  // three required and one that cannot run here, it says 2.
  const passedDetail =
    required.length > 0
      ? `${required.length - blocked.length} required command(s) passed.`
      : `${succeeded.length} successful agent verification command(s) recorded; no exact command was mandated.`;
  const ran = check(
    'verification_commands',
    'Required verification commands completed successfully',
    {
      passed: failing.length === 0,
      detail:
        failing.length > 0
          ? `Missing successful evidence for: ${failing.join(', ')}`
          : passedDetail,
    },
  );
  if (blocked.length === 0) return [ran];
  const reasons = blocked.map((command) => `${command}: ${unrunnable.get(command)}`);
  const label = 'Required commands that cannot run on this machine';
  // Blocked commands get their own optional check that does not pass. They cannot make the verdict
  // `failed`, but they do keep it from being `verified`.
  return [
    ran,
    check('verification_commands_unrunnable', label, {
      mandatory: false,
      passed: false,
      detail: reasons.join('; '),
    }),
  ];
}

/**
 * Records counts and has a fixed pass, so it has no influence on the status.
 */
const traceability = ({ acceptanceCriteria, guidance }: SpecCompletionContract): Check =>
  check(
    'acceptance_traceability',
    'Acceptance criteria and project guidance are attached to the decision',
    {
      mandatory: false,
      passed: true,
      detail: `${acceptanceCriteria.length} acceptance criterion/criteria, ${guidance.rules.length} rule(s), and ${guidance.skills.length} skill(s) recorded.`,
    },
  );

/**
 * Built when the module loads, so the limits that `check` reads must be declared above this line.
 */
const UNCHANGED = check('new_text_changed_files', 'The new text led to changes', {
  mandatory: false,
  passed: false,
  detail:
    'This spec has a new text, but its agent found nothing to change in the files of the last build. Check that they do what it asks for now.',
});

/**
 * The order decides. An unfinished dependency gives `blocked` even when other mandatory checks
 * failed too; after that one mandatory failure gives `failed`, and optional failures alone give
 * `partially_verified`.
 */
function statusOf(checks: readonly Check[]): SpecAssuranceResult['status'] {
  const failed = checks.filter(({ passed }) => !passed);
  if (failed.some(({ id }) => id === 'dependencies')) return 'blocked';
  if (failed.some(({ mandatory }) => mandatory)) return 'failed';
  return failed.length > 0 ? 'partially_verified' : 'verified';
}

function summaryOf(
  status: SpecAssuranceResult['status'],
  checks: readonly Check[],
  changes: number,
  waiting: number,
): string {
  const failed = checks.filter(({ passed }) => !passed);
  const summaries = {
    verified: `Verified independently with ${changes} durable file change(s) and ${checks.length - failed.length} passed assurance checks.`,
    partially_verified: `Implementation output is durable, but ${failed.length} non-critical assurance check(s) need review.`,
    blocked: `Verification is blocked by ${waiting} incomplete specification dependency/dependencies.`,
    failed: `Verification failed: ${failed
      .filter(({ mandatory }) => mandatory)
      .map(({ detail }) => detail)
      .join(' ')}`,
  };
  return summaries[status];
}

function fingerprintOf(state: WorkspaceOutputState): string {
  // Sorted by path, so the same files give the same fingerprint in whatever order the state lists
  // them.
  const files = [...state].sort(([one], [other]) => (one < other ? -1 : 1));
  return hash('sha256', JSON.stringify(files));
}
