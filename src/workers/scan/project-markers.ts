import { walkFiles } from './walk';

/** How deep modules are looked for: the folder itself is level 0. */
const MAX_SCAN_DEPTH = 5;

const IGNORED_DIRECTORIES: ReadonlySet<string> = new Set([
  '.git',
  'node_modules',
  'dist',
  'build',
  'target',
  'coverage',
  '.venv',
  'venv',
  'vendor',
]);

const MARKER = new RegExp(
  [
    String.raw`^(?:package\.json|pom\.xml|(?:build|settings)\.gradle(?:\.kts)?|go\.mod|cargo\.toml)$`,
    String.raw`\.(?:sln|csproj|fsproj)$`,
    String.raw`^(?:pyproject\.toml|requirements\.txt|schema\.prisma|alembic\.ini|drizzle\.config\..*)$`,
    String.raw`^(?:docker-compose(?:\..+)?|compose)\.ya?ml$`,
    String.raw`^(?:openapi|swagger|asyncapi)\.(?:json|ya?ml)$`,
  ].join('|'),
  'i',
);

/** The files that tell with what the modules of a project are built, in the order of their paths. */
export const projectMarkers = (root: string): string[] =>
  [
    ...walkFiles(root, {
      maxLevel: MAX_SCAN_DEPTH,
      enters: (name) => !IGNORED_DIRECTORIES.has(name),
    }),
  ]
    .filter(({ name }) => MARKER.test(name))
    .map(({ path }) => path)
    .sort();
