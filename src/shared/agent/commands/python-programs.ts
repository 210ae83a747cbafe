import { shorten } from '../texts';
import { judgeProgram, type Program, type Runner } from './program';
import { installsAdHoc, serves, unknown } from './verdict';

/** Tests and checks, as programs of their own and behind `python -m`. */
export const PYTHON_TOOLS: Readonly<Record<string, Program>> = {
  pytest: {
    safe: {
      '': '-q -qq -v -vv -x -s -xv -xvs -vs -sv -xq -l -ra -rA -rs -k: -m: -n: --maxfail= --tb= --lf --ff --last-failed --failed-first --collect-only --co --no-header --no-summary --durations= --cov --cov= --cov-report=term --cov-report=term-missing --no-cov --color= --verbose --quiet --exitfirst --strict-markers <words>',
    },
  },
  unittest: {
    safe: {
      '': '-v -q -f -b -k: -s: -p: -t: --verbose --quiet --failfast --buffer --locals <words>',
    },
  },
  mypy: {
    safe: {
      '': '--strict --ignore-missing-imports --no-incremental --pretty --show-error-codes --explicit-package-bases --namespace-packages --check-untyped-defs --no-error-summary -p: -m: <words>',
    },
  },
  ruff: {
    safe: {
      check: '--fix --diff --quiet -q --no-cache --select= --ignore= --statistics <words>',
      format: '--check --diff --quiet -q --no-cache <words>',
    },
  },
  black: { safe: { '': '--check --diff --quiet -q --line-length= -l: <words>' } },
  flake8: {
    safe: {
      '': '--count --statistics --show-source --max-line-length= --max-complexity= --select= --ignore= --extend-ignore= --exclude= <words>',
    },
  },
  pylint: { safe: { '': '--errors-only -E --disable= --enable= --score= -rn <words>' } },
  isort: {
    safe: { '': '--check --check-only -c --diff --profile= --profile: --quiet -q <words>' },
  },
  'pyflakes|doctest|py_compile': { safe: { '': '-v -q <words>' } },
  compileall: { safe: { '': '-q -qq -f -j: -l <words>' } },
  build: { safe: { '': '--sdist --wheel -s -w --no-isolation -n' } },
  'tox|nox': { safe: { '': '-q -v -r' } },
  coverage: {
    safe: { report: '-m --show-missing --skip-covered --skip-empty --fail-under=' },
    runs: { 'run -m': (args, called) => pythonModule(args, called) },
  },
  alembic: { safe: { 'check|current|heads|history': '-v --verbose' } },
};

/** Only what a file of the project lists is installed without asking. */
const PIP: Program = {
  safe: {
    install:
      '-r: --requirement: -c: --constraint: -q --quiet --no-cache-dir --disable-pip-version-check --no-input --no-deps --prefer-binary <packages>',
  },
};

/** pip by itself may be that of the whole machine, so the user decides on all else. */
export const PIP_ALONE: Program = {
  runs: {
    '': (args) => {
      const { verdict, reason } = judgeProgram('pip', PIP, args);
      return verdict === 'safe' ? { verdict, reason } : unknown(reason);
    },
  },
};

const pythonModule: Runner = (args, called) => {
  const [written = '', ...rest] = args;
  const module = written.toLowerCase();
  if (module === 'pip') {
    return rest[0] === 'install' ? judgeProgram('pip', PIP, rest) : installsAdHoc('"pip"');
  }
  if (module === 'http.server') return serves('"http.server"');
  const found = Object.entries(PYTHON_TOOLS).find(([names]) => names.split('|').includes(module));
  return found
    ? judgeProgram(module, found[1], rest)
    : unknown(`${called} ${shorten(written)} runs a module of the project's choosing.`);
};

export const PYTHON: Program = {
  runs: { '-m': (args) => pythonModule(args, 'python -m') },
  otherwise: () => unknown("Runs a Python script of the project's choosing."),
};

/**
 * Compiles the sources of a folder, but not what is installed or built there. The pattern has signs
 * that a shell could read: only this very text is known to be harmless.
 */
export const PYTHON_SOURCES_CHECK = String.raw`-m compileall -q -x "(^|[\/])(\.venv|venv|env|node_modules|\.git|build|dist|__pycache__)([\/]|$)" .`;
