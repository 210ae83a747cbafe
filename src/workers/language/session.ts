import { statSync } from 'node:fs';
import { dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';

import ts from 'typescript';

import type {
  CodeCompletion,
  CodeDefinition,
  CodeDiagnostic,
  CodeHover,
} from '#shared/records/language';

import { loadProject } from './project';

const MAX_COMPLETIONS = 200;
const MAX_DEFINITIONS = 10;
const MAX_DIAGNOSTICS = 100;
const SEVERITIES: Partial<Record<ts.DiagnosticCategory, CodeDiagnostic['severity']>> = {
  [ts.DiagnosticCategory.Error]: 'error',
  [ts.DiagnosticCategory.Warning]: 'warning',
};
/** In the order in which an import without one tries them. */
const MODULE_EXTENSIONS = ['.ts', '.tsx', '.js', '.jsx', '.mjs', '.cjs'];

/** A text of the editor, which stands before what the disk has. */
interface Overlay {
  readonly file: string;
  readonly text: string;
  readonly version: number;
}

/** Answers questions about the scripts of one folder, with the texts that the editor has. */
export class LanguageSession {
  readonly root: string;
  /** The same without links, which the compiler follows. */
  readonly #realRoot: string;
  readonly #overlays = new Map<string, Overlay>();
  readonly #diskVersions = new Map<string, string>();
  readonly #snapshots = new Map<string, { version: string; snapshot: ts.IScriptSnapshot }>();
  readonly #files: readonly string[];
  readonly #knowsModules: boolean;
  readonly #service: ts.LanguageService;
  /** Of all overlays: no two texts of a file ever share a version. */
  #lastVersion = 0;

  constructor(root: string) {
    this.root = root;
    this.#realRoot = ts.sys.realpath?.(root) ?? root;
    const { options, files, knowsModules } = loadProject(root);
    this.#files = files;
    this.#knowsModules = knowsModules;
    this.#service = ts.createLanguageService(this.#createHost(options));
  }

  update(file: string, text: string): void {
    if (this.#overlayOf(file)?.text === text) return;
    const overlay = { file: withSlashes(file), text, version: ++this.#lastVersion };
    this.#overlays.set(keyOf(file), overlay);
  }

  close(file: string): void {
    this.#overlays.delete(keyOf(file));
  }

  completions(file: string, offset: number): CodeCompletion[] {
    const found = this.#service.getCompletionsAtPosition(file, offset, {
      includeCompletionsForModuleExports: false,
      includeCompletionsWithInsertText: true,
    });
    const begun = /[\w$]*$/.exec(this.#readFile(file)?.slice(0, offset) ?? '')?.[0] ?? '';
    return chooseCompletions(found?.entries ?? [], begun).map(({ name, kind, sortText }) => ({
      name,
      kind,
      sortText,
    }));
  }

  hover(file: string, offset: number): CodeHover | null {
    const found = this.#service.getQuickInfoAtPosition(file, offset);
    return found
      ? {
          contents: ts.displayPartsToString(found.displayParts),
          documentation: ts.displayPartsToString(found.documentation),
        }
      : null;
  }

  /** Those in other files of the workspace first, then those in the same file. */
  definition(file: string, offset: number): CodeDefinition[] {
    const found = this.#service.getDefinitionAtPosition(file, offset) ?? [];
    const program = this.#service.getProgram();
    const asked = this.#relativePath(file);
    const rank = ({ path }: CodeDefinition) => (path === null ? 2 : path === asked ? 1 : 0);
    return found
      .slice(0, MAX_DEFINITIONS)
      .flatMap(({ fileName, textSpan }) => {
        const place = program
          ?.getSourceFile(fileName)
          ?.getLineAndCharacterOfPosition(textSpan.start);
        if (!place) return [];
        const path = this.#relativePath(fileName);
        return [{ path, line: place.line + 1, character: place.character + 1 }];
      })
      .sort((one, other) => rank(one) - rank(other));
  }

  diagnostics(file: string): CodeDiagnostic[] {
    const found = [
      ...attempt(() => this.#service.getSyntacticDiagnostics(file)),
      ...attempt(() => this.#service.getSemanticDiagnostics(file)),
    ];
    return found
      .filter((diagnostic) => this.#knowsModules || !isUnknownModule(diagnostic))
      .slice(0, MAX_DIAGNOSTICS)
      .flatMap(({ start, length = 0, messageText, category }) =>
        start === undefined
          ? []
          : {
              from: start,
              to: start + length,
              message: ts.flattenDiagnosticMessageText(messageText, '\n'),
              severity: SEVERITIES[category] ?? 'info',
            },
      );
  }

  dispose(): void {
    this.#service.dispose();
  }

  #createHost(options: ts.CompilerOptions): ts.LanguageServiceHost {
    const fileExists = (file: string) => Boolean(this.#overlayOf(file)) || ts.sys.fileExists(file);
    const readFile = (file: string) => this.#readFile(file);
    const modules: ts.ModuleResolutionHost = {
      fileExists,
      readFile,
      directoryExists: ts.sys.directoryExists,
      getDirectories: ts.sys.getDirectories,
      getCurrentDirectory: () => this.root,
      realpath: ts.sys.realpath,
      useCaseSensitiveFileNames: ts.sys.useCaseSensitiveFileNames,
    };
    return {
      getScriptFileNames: () => {
        // Every look at the project begins here, and sees one state of the disk.
        this.#diskVersions.clear();
        return [...new Set([...this.#files, ...this.#overlays.values().map(({ file }) => file)])];
      },
      getScriptVersion: (file) => this.#versionOf(file),
      getScriptSnapshot: (file) => this.#snapshotOf(file),
      getCurrentDirectory: () => this.root,
      getCompilationSettings: () => options,
      getDefaultLibFileName: ts.getDefaultLibFilePath,
      useCaseSensitiveFileNames: () => ts.sys.useCaseSensitiveFileNames,
      fileExists,
      readFile,
      readDirectory: ts.sys.readDirectory,
      directoryExists: ts.sys.directoryExists,
      getDirectories: ts.sys.getDirectories,
      resolveModuleNameLiterals: (names, importer, redirect, settings, source) =>
        names.map((literal) => {
          const own = this.#resolveWorkspaceModule(literal.text, importer, fileExists);
          if (own) return { resolvedModule: own };
          const mode = ts.getModeForUsageLocation(source, literal, settings);
          return ts.resolveModuleName(
            literal.text,
            importer,
            settings,
            modules,
            undefined,
            redirect,
            mode,
          );
        }),
    };
  }

  #versionOf(file: string): string {
    const overlay = this.#overlayOf(file);
    if (overlay) return String(overlay.version);
    const known = this.#diskVersions.get(file);
    if (known) return known;
    // Others than the user and the agents change no file while a session lasts.
    const isFixed = file.includes('/node_modules/') || this.#relativePath(file) === null;
    const version = isFixed ? '0' : `disk ${statSync(file, { throwIfNoEntry: false })?.mtimeMs}`;
    this.#diskVersions.set(file, version);
    return version;
  }

  /** The service asks for every file with each change of one. */
  #snapshotOf(file: string): ts.IScriptSnapshot | undefined {
    const version = this.#versionOf(file);
    const known = this.#snapshots.get(file);
    if (known?.version === version) return known.snapshot;
    const text = this.#readFile(file);
    if (text === undefined) return undefined;
    const snapshot = ts.ScriptSnapshot.fromString(text);
    this.#snapshots.set(file, { version, snapshot });
    return snapshot;
  }

  #readFile(file: string): string | undefined {
    return this.#overlayOf(file)?.text ?? ts.sys.readFile(file);
  }

  #overlayOf(file: string): Overlay | undefined {
    return this.#overlays.get(keyOf(file));
  }

  /** A relative import of a file in the workspace, whatever the configuration says of extensions. */
  #resolveWorkspaceModule(
    name: string,
    importer: string,
    fileExists: (file: string) => boolean,
  ): ts.ResolvedModuleFull | undefined {
    if (!name.startsWith('.')) return undefined;
    const base = resolve(dirname(importer), name);
    const own = MODULE_EXTENSIONS.find((extension) => base.endsWith(extension));
    const candidates = own
      ? [base]
      : [base, join(base, 'index')].flatMap((stem) =>
          MODULE_EXTENSIONS.map((extension) => stem + extension),
        );
    const found = candidates.find((file) => this.#relativePath(file) !== null && fileExists(file));
    if (!found) return undefined;
    const extension = own ?? MODULE_EXTENSIONS.find((ending) => found.endsWith(ending)) ?? '';
    return { resolvedFileName: withSlashes(found), extension, isExternalLibraryImport: false };
  }

  #relativePath(file: string): string | null {
    for (const root of [this.root, this.#realRoot]) {
      const path = relative(root, resolve(root, file));
      if (path && !path.startsWith('..') && !isAbsolute(path)) return withSlashes(path);
    }
    return null;
  }
}

/** "Cannot find module", in the forms that the compiler has for it. */
const UNKNOWN_MODULE: readonly number[] = [2307, 2792, 2882];

/** Whether the import names a module other than a file beside it. */
const isUnknownModule = ({ code, messageText }: ts.Diagnostic): boolean =>
  UNKNOWN_MODULE.includes(code) &&
  !/^[^']*'\./.test(ts.flattenDiagnosticMessageText(messageText, '\n'));

/** What matches the word that was begun comes first when there is more than the editor takes. */
function chooseCompletions(
  entries: readonly ts.CompletionEntry[],
  begun: string,
): readonly ts.CompletionEntry[] {
  if (entries.length <= MAX_COMPLETIONS) return entries;
  const matches = ({ name }: ts.CompletionEntry) =>
    name.toLowerCase().startsWith(begun.toLowerCase());
  return [...entries.filter(matches), ...entries.filter((entry) => !matches(entry))].slice(
    0,
    MAX_COMPLETIONS,
  );
}

function attempt<Item>(read: () => Item[]): Item[] {
  try {
    return read();
  } catch {
    return [];
  }
}

/** Two paths name the same file when their keys are equal. */
function keyOf(file: string): string {
  const path = resolve(file);
  return ts.sys.useCaseSensitiveFileNames ? path : path.toLowerCase();
}

/** As the compiler writes paths on every system. */
function withSlashes(path: string): string {
  return path.replaceAll(sep, '/');
}
