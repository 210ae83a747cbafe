import { dirname, join, sep } from 'node:path';

import ts from 'typescript';

export interface ScriptProject {
  readonly options: ts.CompilerOptions;
  readonly files: readonly string[];
  /** Without a configuration, nobody knows which names lead to modules: a folder below may have one. */
  readonly knowsModules: boolean;
}

const MAX_PROJECT_FILES = 2000;

/** For folders without a configuration. */
const DEFAULT_OPTIONS: ts.CompilerOptions = {
  allowJs: true,
  checkJs: false,
  jsx: ts.JsxEmit.Preserve,
  target: ts.ScriptTarget.ES2022,
  module: ts.ModuleKind.ESNext,
  moduleResolution: ts.ModuleResolutionKind.Bundler,
  esModuleInterop: true,
};

/**
 * What older compilers assume, which most projects are built with: a configuration that says nothing
 * about these must not fill the editor with errors that the project's own build does not have.
 */
const ASSUMED_OPTIONS: ts.CompilerOptions = { strict: false, types: ['*'] };

/** Nothing is ever written, and the user's scripts are served whatever the configuration builds. */
const FIXED_OPTIONS: ts.CompilerOptions = { noEmit: true, skipLibCheck: true, allowJs: true };

const withoutProject: ScriptProject = {
  options: { ...ASSUMED_OPTIONS, ...DEFAULT_OPTIONS, ...FIXED_OPTIONS },
  files: [],
  knowsModules: false,
};

/** The project of a folder, as its own "tsconfig.json" describes it. */
export function loadProject(root: string): ScriptProject {
  // The compiler knows paths with this slash alone.
  const configuration = parse(join(root, 'tsconfig.json').replaceAll(sep, '/'));
  if (!configuration) return withoutProject;
  // Some configurations only name those of the parts of the project.
  const references = configuration.projectReferences ?? [];
  const parts =
    configuration.fileNames.length > 0
      ? [configuration]
      : references.flatMap(({ path }) => parse(ts.resolveProjectReferencePath({ path })) ?? []);
  const { options } = parts.find(({ fileNames }) => fileNames.length > 0) ?? configuration;
  return {
    options: { ...ASSUMED_OPTIONS, ...options, ...FIXED_OPTIONS },
    files: parts.flatMap(({ fileNames }) => fileNames).slice(0, MAX_PROJECT_FILES),
    knowsModules: true,
  };
}

function parse(file: string): ts.ParsedCommandLine | undefined {
  if (!ts.sys.fileExists(file)) return undefined;
  const { config, error } = ts.readConfigFile(file, (path) => ts.sys.readFile(path));
  return error ? undefined : ts.parseJsonConfigFileContent(config, ts.sys, dirname(file));
}
