/*
 * Holds the rules by which command lines of build tools, inspection programs and git are judged.
 * `classifyCommand` cuts a line into words, strips folder and extension from the first, lowercases
 * it and looks it up among these keys, so names here must be lowercase; `|` separates names that
 * share one entry. `judgeProgram` then applies the entry to the remaining words, with the empty
 * key standing for a program without subcommands. What an entry leaves out is not safe: `go build
 * -o ../x` comes out as unknown because `-o` is not listed. Adding a word here therefore widens
 * what the "safe" policy covers.
 */
import type { Program } from './program';
import { installsAdHoc, publishes, serves, unknown, unsafe } from './verdict';

/**
 * Takes the reason first and the refused call later, so that the result fits into `refused` beside
 * `publishes` and `serves`, which are also called with what was refused. The reason must start
 * with a verb and have no full stop, since the call goes before it and the stop is added here:
 * `git clean` ends with "deletes untracked files." The verdict is unsafe, not unknown.
 */
const because = (reason: string) => (called: string) => unsafe(`${called} ${reason}.`);
/**
 * Shared by `go install` and `cargo install`, which put a program outside the project. Their `get`
 * and `add` go to `installsAdHoc` instead, whose reason points to the project's manifest. It is
 * built while the module loads, so `because` has to stand above it.
 */
const installsProgram = because('installs a program machine-wide');

/**
 * A colon at the end of an option means that the next word is its value and is not judged as a
 * target: `make -C run all` is safe although `run` is a folder here. The words left for
 * `<targets>` are judged by their names, so `make test` is safe, `make deploy` is unsafe and `make
 * install` is unknown. A bare `make` passes too, as the project's default target.
 */
const MAKE: Program = {
  safe: { '': '-j -j# -s --silent -k -n -B -C: --directory: -f: --file: <targets>' },
};
/**
 * One list serves both `rspec` and `rubocop`, so each may also have the options of the other. `-a`
 * and `-A` let rubocop correct the sources, so a safe command can still change files of the
 * project. `bundle exec rspec` arrives here as well, because `judgeWords` judges the word behind
 * `exec` as a program.
 */
const RUBY_TESTS: Program = { safe: { '': '-f: --format: --fail-fast -a -A --parallel <words>' } };
/**
 * Shared by programs that only print something. Joined flags such as `-la` and `-lah` are written
 * out as words of their own. An option that writes must stay out of the list: `tree -o x` would
 * create a file, and is unknown because `-o` is missing here.
 */
const INSPECTS: Program = { safe: { '': '-a -l -h -la -al -lh -lah -alh -R -1 -d -L: <words>' } };

/** What builds, checks and inspects projects, but for those of Node and Python. */
export const BUILD_PROGRAMS: Readonly<Record<string, Program>> = {
  'mvn|mvnw': {
    safe: {
      '': '-B -q -e -U -o -V -ntp -am -amd -fae -ff -fn --batch-mode --quiet --errors --offline --update-snapshots --no-transfer-progress --also-make --also-make-dependents --fail-at-end -P: --activate-profiles: -pl: --projects: -f: --file: -rf: --resume-from: -T: --threads: -DskipTests -DskipTests= -DskipITs -DskipITs= -Dmaven.test.skip -Dmaven.test.skip= -Dtest= -Dit.test= -DfailIfNoTests= -Dsurefire.failIfNoSpecifiedTests= -Dstyle.color= <goals>',
    },
  },
  'gradle|gradlew': {
    safe: {
      '': '-q --quiet --info --stacktrace --console=plain --no-daemon --offline --parallel --build-cache --no-build-cache --continue --rerun-tasks --dry-run -m -x: --exclude-task: -p: --project-dir: --tests: --configuration: <tasks>',
    },
    refusedOptions: {
      '--continuous': () => serves('Continuous mode'),
      '-t': () => serves('Continuous mode'),
    },
  },
  'make|gmake': MAKE,
  'just|task|rake': { safe: { '': '<targets>' } },
  go: {
    safe: {
      'build|test|vet|fmt|list':
        '-v -race -cover -short -failfast -json -m -n -run: -count: -timeout: -bench: -tags: -coverprofile=coverage.out <words>',
      'mod download|mod tidy|mod verify|mod graph|mod why': '-v -x -m <words>',
      env: '-json <words>',
      'version|doc': '-all -short <words>',
    },
    refused: { get: installsAdHoc, install: installsProgram },
  },
  cargo: {
    options: '--quiet -q --locked --offline',
    safe: {
      'build|b|test|t|check|c|clippy|fmt|doc|bench|fetch|tree|metadata|clean|update|verify-project|version':
        '--release --all --workspace --all-targets --all-features --no-default-features --features: --lib --bins --bin: --test: --tests --package: -p: --quiet -q --verbose -v --locked --offline --no-run --no-deps --no-fail-fast --check --nocapture --test-threads= -D: -W: -A: <words>',
    },
    refused: {
      'publish|login|yank|owner': publishes,
      install: installsProgram,
      add: installsAdHoc,
      watch: serves,
    },
  },
  dotnet: {
    safe: {
      'build|test|restore|clean|format|pack|publish|list':
        '--nologo --no-restore --no-build --no-incremental --verify-no-changes -v: --verbosity: -c: --configuration: -f: --framework: --filter: <words>',
    },
    refused: { watch: serves, nuget: publishes, add: installsAdHoc },
  },
  composer: {
    options: '--no-interaction -n --quiet -q',
    safe: {
      install:
        '--no-interaction -n --no-progress --no-dev --no-scripts --prefer-dist --optimize-autoloader -o --quiet -q <packages>',
      'validate|dump-autoload|dumpautoload|show|outdated|audit|check-platform-reqs|diagnose|test':
        '--no-interaction -n --strict --no-dev --optimize -o --direct -D <words>',
      'run-script|run': '--no-interaction -n <script>',
    },
    refused: {
      require: installsAdHoc,
      publish: publishes,
      global: because('changes machine-wide state'),
    },
  },
  bundle: {
    safe: {
      install: '--quiet --local --jobs= --retry= <packages>',
      'check|list|outdated': '--parseable',
    },
    refused: { add: installsAdHoc },
  },
  swift: {
    safe: {
      'build|test': '-c: --configuration: --parallel -v --filter:',
      'package resolve|package describe|package show-dependencies': '',
    },
  },
  dart: {
    safe: {
      'analyze|test|format|fix': '--fatal-infos --dry-run --apply --set-exit-if-changed <words>',
      'pub get|pub outdated|pub deps': '--offline',
    },
    refused: { 'pub publish': publishes },
  },
  flutter: {
    safe: {
      'analyze|test|format|doctor': '--coverage --no-pub -v <words>',
      build: '--release --debug --profile --no-codesign --no-pub <words>',
      'pub get|pub outdated|pub deps': '--offline',
    },
    refused: { run: serves, 'pub publish': publishes },
  },
  mix: {
    safe: {
      'compile|test|format|deps.get|credo|dialyzer':
        '--warnings-as-errors --check-formatted --strict --cover --trace --force <words>',
    },
    refused: { 'phx|phx.server': serves },
  },
  sbt: { safe: { '': '<targets>' } },
  lein: {
    safe: { 'test|compile|check|uberjar|deps': '<words>' },
    refused: { run: serves, deploy: publishes },
  },
  php: { safe: { '-l': '<words>' } },
  phpunit: { safe: { '': '--filter: --testsuite: --testdox --stop-on-failure <words>' } },
  'rspec|rubocop': RUBY_TESTS,
  'golangci-lint': { safe: { run: '--fix --timeout= <words>' } },
  'ktlint|detekt|checkstyle|swiftlint|shellcheck|hadolint': {
    safe: { '': '--quiet --strict -c: <words>' },
  },
  'java|javac|kotlin|kotlinc|rustc|gcc|clang': {
    // There is no `safe` list in this entry, so arguments make no difference: `java -jar x.jar
    // --version` is unknown like any other call. Without the entry these names would get the
    // general answer that the tool is not recognised; this one tells the agent to go through the
    // project's build instead.
    otherwise: (_args, program) =>
      unknown(`Runs ${program} directly rather than through the project's build.`),
  },
  'ls|dir|pwd|echo|which|where|tree|whoami|uname': INSPECTS,
  date: { safe: { '': '-u -I' } },
  // Without these it prints the file with the values of `.env` filled in.
  docker: { safe: { 'compose config -q|compose config --quiet|compose config --services': '' } },
  git: {
    options: '--no-pager',
    safe: {
      'diff|log|show':
        '--oneline --stat --shortstat --numstat --name-only --name-status --summary --patch -p --no-patch -s --cached --staged --graph --decorate --all --follow --merges --no-merges --first-parent --reverse --no-color --word-diff -w -b -M -U# -# -n: --max-count= --since= --until= --after= --before= --author= --grep= --format=oneline --pretty=oneline --abbrev-commit --date=short --date=iso --check --exit-code --quiet <words>',
      status:
        '-s --short -b --branch --porcelain --porcelain= --untracked-files --untracked-files= -uno -uall -u <words>',
      grep: '-n -i -l -w -c -h -E -F -P -I -v -in -ni -rn -nE -e: -A: -B: -C: --line-number --ignore-case --files-with-matches --name-only --count --word-regexp --fixed-strings --extended-regexp <words>',
      blame: '-L: -w -M -s -e <words>',
      'ls-files':
        '-c -o -m -d -s --cached --others --modified --deleted --stage --exclude-standard --error-unmatch <words>',
      'rev-parse':
        '--abbrev-ref --short --show-toplevel --show-current --is-inside-work-tree --git-dir --verify --quiet -q <words>',
      describe: '--tags --always --long --all --abbrev= <words>',
      shortlog: '-s -n -e -sn -sne --summary --numbered --no-merges --all <words>',
      branch:
        '-a -r -v -vv -av -avv --all --remotes --verbose --show-current --no-color --merged --no-merged',
      remote: '-v --verbose',
      'remote get-url': '--all --push <words>',
    },
    refused: {
      push: publishes,
      reset: because('can discard work in the workspace'),
      clean: because('deletes untracked files'),
      'filter-branch': because('rewrites history'),
    },
  },
};
