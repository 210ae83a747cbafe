import { dirname, join } from 'node:path';

import { detectFramework } from '#node/toolchains/detect-framework';
import { findIn, filesMatching, mentions, readFields } from '#node/toolchains/folder-files';

/** A command line of a build. */
export interface AdapterStep {
  readonly name: string;
  readonly command: string;
  /** When it fails, the build goes on and can pass. */
  readonly optional?: boolean;
}

/** How one kind of project is installed, checked, built and tested. */
export interface BuildAdapter {
  readonly name: string;
  readonly steps: readonly AdapterStep[];
}

/** The step whose command another way to install the dependencies replaces. */
export const INSTALL_STEP = 'Dependency Validation';

type Steps = (folder: string) => readonly (AdapterStep | false | undefined)[];

const step = (name: string, command: string): AdapterStep => ({ name, command });
const optional = (name: string, command: string): AdapterStep => ({
  name,
  command,
  optional: true,
});
const has = (folder: string, ...names: string[]): boolean => findIn(folder, ...names) !== undefined;
const isWindows = process.platform === 'win32';

const nodeSteps: Steps = (folder) => {
  const manager = NODE_PM(folder);
  const run = manager === 'npm' ? 'npm run' : manager;
  const scripts = readFields(folder, 'package.json', 'scripts');
  // A check adds no file to the user's repository.
  const leavesNoLock =
    manager === 'npm' && !has(folder, 'package-lock.json', 'npm-shrinkwrap.json');
  return [
    step(INSTALL_STEP, `${manager} install${leavesNoLock ? ' --no-package-lock' : ''}`),
    scripts.includes('lint') && optional('Lint', `${run} lint`),
    has(folder, 'tsconfig.json') &&
      (checksTypes(folder) ? step : optional)('TypeScript Validation', 'npx tsc --noEmit'),
    scripts.includes('build') && step('Build', `${run} build`),
    scripts.includes('test') && !hasNoTests(folder) && step('Test', `${run} test`),
  ];
};

/** Many projects in JavaScript have a `tsconfig.json` for their editors alone, or to test their declarations. */
function checksTypes(folder: string): boolean {
  const onlyDeclaresTypes = has(folder, 'index.js') && has(folder, 'index.d.ts');
  const runsCompiler = ['tsc ', 'tsc"'].some((text) => mentions(folder, 'package.json', text));
  if (onlyDeclaresTypes && !has(folder, 'index.ts') && !runsCompiler) return false;
  const isNamed = ['dependencies', 'devDependencies'].some((field) =>
    readFields(folder, 'package.json', field).includes('typescript'),
  );
  return isNamed || isInstalled(folder, 'typescript');
}

/** What a folder above has serves all packages in it. */
const isInstalled = (folder: string, name: string): boolean =>
  has(folder, `node_modules/${name}`) ||
  (dirname(folder) !== folder && isInstalled(dirname(folder), name));

/** What `npm init` writes in place of a test. */
const hasNoTests = (folder: string): boolean =>
  mentions(folder, 'package.json', 'error: no test specified');

const NODE_PM = (folder: string): 'pnpm' | 'yarn' | 'npm' => {
  if (has(folder, 'pnpm-lock.yaml')) return 'pnpm';
  return has(folder, 'yarn.lock') ? 'yarn' : 'npm';
};

const PYTHON_TEST = /^(?:test_.*|.*_test)\.py$/;

/** Python has many ways to run tests: that of the framework, what the project names, and its own. */
function pythonTests(folder: string): AdapterStep[] {
  if (has(folder, 'manage.py')) return [step('Test', 'python manage.py test')];
  // Scripts have such names, too, and without a single test the command fails.
  const testsIn = (place: string) =>
    filesMatching(join(folder, place), PYTHON_TEST).filter((name) =>
      mentions(join(folder, place), name, 'def test'),
    );
  const place = ['.', 'tests', 'test'].find((name) => testsIn(name).length > 0);
  if (!place) return [];
  const tests = testsIn(place);
  const names = ['requirements.txt', 'requirements-dev.txt', 'pyproject.toml', 'setup.cfg'];
  const usesPytest =
    has(folder, 'pytest.ini', 'conftest.py', 'tests/conftest.py') ||
    names.some((name) => mentions(folder, name, 'pytest')) ||
    !tests.every((name) => mentions(join(folder, place), name, 'unittest'));
  if (!usesPytest) {
    const pattern = tests.every((name) => name.startsWith('test_')) ? 'test*.py' : '*_test.py';
    return [step('Test', `python -m unittest discover -s ${place} -p "${pattern}"`)];
  }
  return [
    // Not every project says that it needs it.
    optional('Test Runner', 'python -m pip install -q pytest'),
    step('Test', 'python -m pytest -q'),
  ];
}

/** The build tool that a project brings itself, or that of the machine. */
const wrapper = (folder: string, onWindows: string, elsewhere: string, tool: string): string => {
  const script = isWindows ? onWindows : elsewhere;
  if (!has(folder, script)) return tool;
  return isWindows ? script : `./${script}`;
};

const ADAPTERS = {
  Angular: nodeSteps,
  'React/Vue/Next': nodeSteps,
  'NestJS/Node': nodeSteps,
  Node: nodeSteps,
  Python: (folder) => [
    has(folder, 'requirements.txt')
      ? step(INSTALL_STEP, 'pip install -r requirements.txt')
      : has(folder, 'pyproject.toml') && step(INSTALL_STEP, 'pip install .'),
    step('Compile Check', 'python -m compileall -q .'),
    ...pythonTests(folder),
  ],
  Go: () => [
    step(INSTALL_STEP, 'go mod download'),
    step('Build', 'go build ./...'),
    step('Test', 'go test ./...'),
  ],
  Rust: () => [step('Build', 'cargo build'), step('Test', 'cargo test')],
  'Java (Maven)': (folder) => {
    const mvn = wrapper(folder, 'mvnw.cmd', 'mvnw', 'mvn');
    return [step('Build', `${mvn} -B -q compile`), step('Test', `${mvn} -B -q test`)];
  },
  'Java (Gradle)': (folder) => {
    const gradle = wrapper(folder, 'gradlew.bat', 'gradlew', 'gradle');
    return [
      step('Build', `${gradle} build -x test --console=plain`),
      step('Test', `${gradle} test --console=plain`),
    ];
  },
  '.NET': () => [
    step(INSTALL_STEP, 'dotnet restore'),
    step('Build', 'dotnet build --nologo'),
    step('Test', 'dotnet test --nologo'),
  ],
  PHP: (folder) => [
    has(folder, 'composer.json') &&
      step(INSTALL_STEP, 'composer install --no-interaction --no-progress'),
    optional('Lint', 'php -l index.php'),
    has(folder, 'vendor/bin/phpunit', 'phpunit.xml') && step('Test', 'vendor/bin/phpunit'),
  ],
  Ruby: (folder) => [
    has(folder, 'Gemfile') && step(INSTALL_STEP, 'bundle install'),
    // Not every project has such a task.
    has(folder, 'Rakefile') && has(folder, 'test')
      ? step('Test', 'bundle exec rake test')
      : optional('Test', 'bundle exec rake test'),
  ],
  Generic: () => [step('No-op', isWindows ? 'cd .' : 'true')],
} satisfies Readonly<Record<string, Steps>>;

const BY_FRAMEWORK = new Map<string, keyof typeof ADAPTERS>(
  Object.entries({
    Angular: 'Angular',
    React: 'React/Vue/Next',
    'Next.js': 'React/Vue/Next',
    Vue: 'React/Vue/Next',
    NestJS: 'NestJS/Node',
    Express: 'NestJS/Node',
    Python: 'Python',
    Django: 'Python',
    Flask: 'Python',
    FastAPI: 'Python',
    Go: 'Go',
    Rust: 'Rust',
    'Java (Maven)': 'Java (Maven)',
    'Java (Gradle)': 'Java (Gradle)',
    '.NET': '.NET',
    PHP: 'PHP',
    Ruby: 'Ruby',
  } as const),
);

/** The commands for a folder. Its framework is detected when the caller knows none. */
export function selectAdapter(framework: string | undefined, folder: string): BuildAdapter {
  const name = BY_FRAMEWORK.get(framework ?? detectFramework(folder)) ?? adapterByFiles(folder);
  const steps: Steps = ADAPTERS[name];
  return { name, steps: steps(folder).filter((one) => one !== undefined && one !== false) };
}

function adapterByFiles(folder: string): keyof typeof ADAPTERS {
  if (has(folder, 'package.json')) return 'Node';
  // Small projects in Python name no package, but may have tests.
  const isPython =
    has(folder, 'requirements.txt', 'pyproject.toml') || pythonTests(folder).length > 0;
  return isPython ? 'Python' : 'Generic';
}
