/*
 * Works out which commands can check a project by looking at the marker files in its folders. Each
 * marker path becomes a module, the first detector whose pattern fits its name turns that into a
 * stack with gates, and the results are merged into one profile. Detectors only read files and
 * build command strings; nothing is run here. The finished profile carries a fingerprint of its
 * content, so that two profiles can be compared without their timestamps.
 */
import { hash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join, posix } from 'node:path';
import { setImmediate as nextTurn } from 'node:timers/promises';

import { filesMatching, findIn, mentions, readText } from '#node/toolchains/folder-files';
import { PYTHON_SOURCES_CHECK } from '#shared/agent/commands/python-programs';
import type { ProjectQualityProfile, QualityGate } from '#shared/projects/quality-gates';

import { resolveInWorkspace } from '../../security/path-guard';
import { folderReader } from '../../workers/folder-reader';
import { COMPILED_STACKS, isBuiltFromAbove, toolFor } from './compiled-stacks';

/** A folder of the project that holds a marker. */
interface Module {
  /** Below the project's folder, or "." for that itself. */
  readonly moduleRoot: string;
  /**
   * The full path, for reading files. Gates carry moduleRoot instead.
   */
  readonly folder: string;
  /** The folders around it, the nearest first, up to that of the project. */
  readonly above: readonly string[];
  /** The marker's name. */
  readonly name: string;
}

/**
 * The gates may be empty, as for a package without usable scripts; the stack is still listed in
 * the profile.
 */
interface Found {
  readonly stack: string;
  readonly gates: readonly QualityGate[];
}

/** Finds nothing in a module that others cover. */
type Detector = readonly [marker: RegExp, detect: (module: Module) => Found | undefined];

/** The first whose marker fits decides. */
const DETECTORS: readonly Detector[] = [
  [/^package\.json$/i, detectNode],
  ...COMPILED_STACKS.map((stack): Detector => [
    stack.marker,
    (module) => {
      const { folder, above, moduleRoot } = module;
      // With a pom.xml in both app and app/core, only app gets gates, as its build covers core.
      // The module's own folder is not among those above, so a module cannot rule itself out.
      if (isBuiltFromAbove(stack, above)) return undefined;
      // The command is relative to the module's folder: a Maven wrapper one folder up gives
      // "../mvnw -B test" outside Windows.
      const tool = toolFor(stack, folder, above);
      const gateOf = (step: 'compile' | 'test', stage: QualityGate['stage']) => {
        const [label, args] = stack[step];
        // The command is left out of the key, so a gate keeps its id when a project gains a
        // wrapper.
        const key = `${stack.id}:${moduleRoot}:${step}`;
        return gate(module, key, { profileId: stack.id, label, command: `${tool} ${args}`, stage });
      };
      return { stack: stack.id, gates: [gateOf('compile', 'spec'), gateOf('test', 'integration')] };
    },
  ]),
  [/^(?:pyproject\.toml|requirements\.txt)$/i, detectPython],
  [/compose.*\.ya?ml$/i, detectCompose],
  [
    /^schema\.prisma$/i,
    checkedBy('prisma', 'prisma', 'validate', {
      label: 'Prisma Schema Validation',
      command: 'npx --no-install prisma validate',
    }),
  ],
  [
    /^drizzle\.config\./i,
    checkedBy('drizzle', 'drizzle', 'check', {
      label: 'Drizzle Schema Check',
      command: 'npx --no-install drizzle-kit check',
    }),
  ],
  [
    /^alembic\.ini$/i,
    checkedBy('alembic', 'alembic', 'check', {
      label: 'Alembic Migration Validation',
      command: 'alembic check',
      severity: 'advisory',
    }),
  ],
  [
    /^(?:openapi|swagger|asyncapi)\./i,
    (module) =>
      checkedBy('api-contract', 'contract', module.name, {
        label: `API Contract Validation (${module.name})`,
        command: `npx --no-install @stoplight/spectral-cli lint ${module.name}`,
        severity: 'advisory',
      })(module),
  ],
];

/**
 * A gate that names no stage or severity becomes a mandatory one of the "spec" stage.
 */
type GateFacts = Pick<QualityGate, 'profileId' | 'label' | 'command'> &
  Partial<Pick<QualityGate, 'stage' | 'severity'>>;

/** The key names the gate, whatever else changes. */
const gate = (
  { moduleRoot }: Module,
  key: string,
  { profileId, label, command, stage = 'spec', severity = 'mandatory' }: GateFacts,
): QualityGate => ({
  id: hash('sha256', JSON.stringify(key)).slice(0, 20),
  profileId,
  label,
  command,
  moduleRoot,
  stage,
  severity,
  source: 'detected',
});

/**
 * Makes a detector that yields a single gate. The step is part of the key, which is why API
 * contracts pass their file name: two contracts in one folder then get different ids.
 */
function checkedBy(
  stack: string,
  prefix: string,
  step: string,
  facts: Omit<GateFacts, 'profileId'>,
): (module: Module) => Found {
  return (module) => ({
    stack,
    gates: [gate(module, `${prefix}:${module.moduleRoot}:${step}`, { ...facts, profileId: stack })],
  });
}

/**
 * The order matters, as the first match wins: a package with both React and Vue counts as React.
 * Names are searched as plain text in the dependencies, so "react-dom" is enough for "react".
 */
const FRAMEWORKS = [
  ['@angular/', 'angular'],
  ['react', 'react'],
  ['vue', 'vue'],
] as const;

/**
 * The lock file tells which runner the project uses; without one of these it is "npm run".
 */
const RUNNERS = [
  ['pnpm-lock.yaml', 'pnpm'],
  ['yarn.lock', 'yarn'],
  ['bun.lockb', 'bun run'],
  ['bun.lock', 'bun run'],
] as const;

/**
 * Each script with the stage that its gate belongs to. Gates come out in this order.
 */
const SCRIPTS = [
  ['typecheck', 'spec'],
  ['lint', 'integration'],
  ['test', 'spec'],
  ['build', 'integration'],
] as const;

/** What `npm init` writes: it fails until somebody writes a test. */
const NO_TESTS = /no test specified/i;

function detectNode(module: Module): Found {
  const { folder, moduleRoot } = module;
  const { dependencies, devDependencies, scripts } = readPackage(folder);
  // Object() turns a missing section into an empty object, so a package without dependencies
  // passes through as "node".
  const packages = JSON.stringify({ ...Object(dependencies), ...Object(devDependencies) });
  const framework = FRAMEWORKS.find(([name]) => packages.includes(name))?.[1] ?? 'node';
  const runner = RUNNERS.find(([file]) => findIn(folder, file))?.[1] ?? 'npm run';
  const title = framework.charAt(0).toUpperCase() + framework.slice(1);
  const hasScript = (name: string) => {
    const script: unknown = Object(scripts)[name];
    return typeof script === 'string' && script.trim() !== '' && !NO_TESTS.test(script);
  };
  // For a React package with a pnpm lock file, the lint script becomes "pnpm lint", labelled
  // "React lint", with the key "react:.:lint" at the project's root.
  const gates = SCRIPTS.filter(([script]) => hasScript(script)).map(([script, stage]) =>
    gate(module, `${framework}:${moduleRoot}:${script}`, {
      profileId: framework,
      label: `${title} ${script}`,
      command: `${runner} ${script}`,
      stage,
    }),
  );
  // Stands in for a missing typecheck script, and falls into the same stage by default.
  if (!hasScript('typecheck') && findIn(folder, 'tsconfig.json')) {
    gates.push(
      gate(module, `${framework}:${moduleRoot}:tsc`, {
        profileId: framework,
        label: `${title} type check`,
        command: 'npx --no-install tsc --noEmit',
      }),
    );
  }
  return { stack: framework, gates };
}

function readPackage(folder: string): Readonly<Record<string, unknown>> {
  try {
    // Valid JSON may still be null or a number. Object() makes that something detectNode can
    // destructure.
    return Object(JSON.parse(readText(folder, 'package.json')));
  } catch {
    return {};
  }
}

const PYTHON = process.platform === 'win32' ? 'python' : 'python3';

/**
 * A folder with both pyproject.toml and requirements.txt comes here twice and yields equal gates,
 * which are merged later.
 */
function detectPython(module: Module): Found {
  const { moduleRoot, folder } = module;
  const gateOf = (step: string, facts: Omit<GateFacts, 'profileId'>) =>
    gate(module, `python:${moduleRoot}:${step}`, { ...facts, profileId: 'python' });
  return {
    stack: 'python',
    gates: [
      gateOf('compile', {
        label: 'Python source validation',
        command: `${PYTHON} ${PYTHON_SOURCES_CHECK}`,
      }),
      ...(hasPythonTests(folder)
        ? [
            gateOf('test', {
              label: 'Python tests',
              command: `${PYTHON} -m pytest`,
              stage: 'integration',
            }),
          ]
        : []),
    ],
  };
}

/**
 * Matches names like test_api.py and api_test.py. Such a file counts only if it mentions "def
 * test", and the search goes one level below the module, whereas a folder named "tests" is enough
 * by itself.
 */
const PYTHON_TESTS = /^test_.*\.py$|_test\.py$/;

/** In a folder of their own, or beside the code. */
const hasPythonTests = (folder: string): boolean =>
  existsSync(join(folder, 'tests')) ||
  [folder, ...filesMatching(folder, /^[^.]/).map((name) => join(folder, name))].some((place) =>
    filesMatching(place, PYTHON_TESTS).some((name) => mentions(place, name, 'def test')),
  );

const COMPOSE_FILES = [
  'compose.yaml',
  'compose.yml',
  'docker-compose.yml',
  'docker-compose.yaml',
] as const;

/** Files like `docker-compose.test.yml` only add to another one. */
function detectCompose(module: Module): Found | undefined {
  // If a main file lies beside the variant, both markers lead to the same gate, and merging leaves
  // one.
  if (!findIn(module.folder, ...COMPOSE_FILES)) return undefined;
  return checkedBy('infrastructure', 'docker', 'config', {
    label: 'Docker Compose configuration',
    command: 'docker compose config -q',
    stage: 'project',
  })(module);
}

/** Finds the commands that prove a project by the files that its tools leave there. */
export async function detectProjectQualityProfile(
  projectId: string,
  workspaceRoot: string,
): Promise<ProjectQualityProfile> {
  const found: Found[] = [];
  for (const path of await folderReader(workspaceRoot).call('markers', { root: workspaceRoot })) {
    const name = posix.basename(path);
    // A path that fits no detector leaves this undefined and is skipped, just like a module that
    // is built from above.
    const detect = DETECTORS.find(([marker]) => marker.test(name))?.[1];
    const module = detect?.(moduleOf(workspaceRoot, path, name));
    if (module) found.push(module);
    // A folder may hold hundreds of modules.
    await nextTurn();
  }
  // The list keeps the place of the first and the facts of the last.
  const gates = new Map(
    found
      .flatMap((each) => each.gates)
      .map((each) => [[each.command, each.moduleRoot, each.stage].join('\n'), each]),
  );
  // Stacks are sorted, so the order in which folders were found does not affect them. Gates stay
  // in the order of discovery.
  const profile = {
    version: 1,
    projectId,
    stacks: [...new Set(found.map(({ stack }) => stack))].sort(),
    gates: [...gates.values()],
    specOverrides: {},
  } as const;
  // Taken before the timestamps are added, so detecting the same stacks and gates again gives the
  // same value. Both fingerprints start out equal.
  const fingerprint = profileFingerprint(profile);
  return {
    ...profile,
    detectedAt: new Date().toISOString(),
    reviewedAt: null,
    fingerprint,
    detectionFingerprint: fingerprint,
  };
}

/**
 * The object is built anew because JSON.stringify follows the order of keys: a profile with extra
 * fields or another order at the top level still hashes the same. Key order inside the gates does
 * count.
 */
export const profileFingerprint = ({
  version,
  projectId,
  stacks,
  gates,
  specOverrides,
}: Pick<
  ProjectQualityProfile,
  'version' | 'projectId' | 'stacks' | 'gates' | 'specOverrides'
>): string => hash('sha256', JSON.stringify({ version, projectId, stacks, gates, specOverrides }));

function moduleOf(workspaceRoot: string, marker: string, name: string): Module {
  const moduleRoot = posix.dirname(marker);
  const above: string[] = [];
  // For "packages/app/package.json" this collects the packages folder and then the project's
  // folder; for a marker at the root it collects nothing. The path must be relative, as an
  // absolute one would never reach "." and the loop would not end.
  for (let path = moduleRoot; path !== '.';) {
    path = posix.dirname(path);
    above.push(join(workspaceRoot, path));
  }
  return { moduleRoot, folder: resolveInWorkspace(workspaceRoot, moduleRoot), above, name };
}
