/*
 * Checks two separate judgements of a command line, neither of which runs it. `classifyCommand`
 * sorts a line into safe, unsafe or unknown with a reason, and `commandFamily` says how much one
 * approval of it covers. The lists hold close neighbours on purpose: `docker compose config -q` is
 * safe while the same line without `-q` is unsafe. A change to the program tables can thus move a
 * command from one list to another, and the failing test names that command.
 */
import { expect, test } from 'vitest';

import { commandFamily } from './command-family';
import { classifyCommand } from './command-safety';

/** Commands between commas, by what becomes of them. */
const CASES = {
  safe: [
    'npm test, NPM test, npm install, npm ci --prefer-offline, npm run, pnpm lint, yarn build',
    'npm --prefix web run test:unit -- --coverage, pnpm -w test, pnpm --filter @a/b build',
    'npx vite build, npx tsc@5 --noEmit, npx --no-install tsc --noEmit, pnpm exec -- eslint src',
    'bun vitest run, npm run docs, npx prisma validate, npx @stoplight/spectral-cli lint api.yaml',
    'mvn clean verify, mvn -v, mvn -Pprod install, mvn -pl deploy test, ./mvnw -B -q test-compile',
    'mvn -q -Dtest=AppTest#starts test, gradle, ./gradlew :app:test --tests AppTest',
    'gradle --console=plain -q testClasses, gradle build -x test --console=plain',
    'git status, git --no-pager log --oneline -5, git diff main..HEAD -- src/a.ts, git branch -a',
    'go version, go test ./..., go vet ./..., go mod download, cargo clippy -- -D warnings',
    'cargo check --all-targets --quiet, dotnet build --nologo -v q, dotnet test --nologo',
    'dart pub get, bundle exec rspec, bundle exec rake test, composer run lint, vendor/bin/phpunit',
    'node --test, node --version, make, make -C run all, make -j 4 test, tsc.cmd, ls -la',
    'python -m pytest -q, python3 -m unittest discover -s tests, .venv/bin/python -m mypy src',
    'ruff check ., python -m compileall -q ., python3 --version, alembic check',
    'pip install -r requirements.txt, python -m pip install -r requirements.txt',
    // What Orvane itself finds to build and check projects with
    'npm run typecheck, pnpm typecheck, yarn lint, bun test, bun lint, npx drizzle-kit check',
    './mvnw -B test, mvn -B -q compile, ./gradlew --console=plain test, go build ./..., cargo test',
    'composer install --no-interaction --no-progress, php -l index.php, dotnet restore',
    'bundle install, python3 -m pytest, docker compose config -q',
  ],
  unsafe: [
    'pnpm dev, npm run start, npm run dev -- --port 3000, npm i lodash, npm install -g eslint',
    'npm publish, yarn npm publish, yarn workspace api deploy, npx vite, npx tsc -w',
    'pnpm -w deploy test, pnpm dlx tsc --watch, npx lerna publish, npm run test:watch',
    'mvn spring-boot:run, mvn deploy, ./gradlew bootRun, gradle build --continuous',
    'gradlew.bat publishToMavenLocal, git push, cargo install x, flutter run, dart pub publish',
    'docker compose config, bundle exec rm x, docker ps, rm -rf build, python3 -m http.server 8000, composer run-script deploy',
    'python -m pip install x, make deploy, make serve, make -j deploy',
  ],
  unknown: [
    // Signs that a shell reads
    'npm test && npm run lint, echo $HOME, ls > x, npm test\nrm x, bundle exec rake && ls',
    'npm run "deploy", mvn "deploy", npm run dep\\loy, git log --format=%H, prettier --write *',
    'npm test\u00a0x, npm run tеst, CI=1 npm test',
    // Options that write, delete, run or lead elsewhere
    'git log --output=../x, git grep --open-files-in-pager=rm x, git grep -Orm x, git branch -D x',
    'git branch x, git remote set-url origin x, git -C status push, git -c core.pager=x log',
    'git diff /dev/null .env, go env -w GOFLAGS=x, go build -o ../x, go tool compile x',
    'go test -exec=./x, cargo clean --target-dir ../x, mvn -Dmaven.ext.class.path=x.jar test',
    'gradle -I x.gradle build, pytest --basetemp=src, pytest -pevil, mypy @x, make SHELL=./x test',
    'pip install -r https://x.test/r.txt, npm test --script-shell=./x, npm ci --prefix=../x, pip install -r a.txt flask',
    'npx tsc@npm:x, npx tsc --outDir .., npx eslint -o .env src, tree -o x, date -s 0',
    // What nobody knows
    'npm start, npm run db:reset, npm run prod-deploy, make install, npx cowsay, npx -y',
    'npx rimraf src, yarn rimraf src, npx tsx x.ts, bun ./tool.ts, yarn node x, ./git status',
    'mvn exec:java, mvn, mvn -v -f x.xml, git commit -m x, node tool.js, node tool.js --test',
    'node tool.js --version, java -jar x.jar --version, python x.py --version, python manage.py test',
    'bundle exec rails s, bundle exec, /usr/bin/git status, terraform apply',
  ],
};

// The keys of `CASES` are the expected verdicts themselves, so a renamed key breaks its whole
// list. Each line is cut at a comma followed by a space, and every piece becomes a test of its
// own, such as "safe: npm test". A command that contains a comma and a space cannot stand in these
// lists, as it would be judged in two halves.
test.each(
  Object.entries(CASES).flatMap(([verdict, lines]) =>
    lines.flatMap((line) => line.split(', ').map((command) => [verdict, command])),
  ),
)('%s: %s', (verdict, command) => {
  // Only the verdict is compared here; reasons and `isServer` have their own tests below.
  expect(classifyCommand(command)).toMatchObject({ verdict });
});

test('knows the check of Python sources by its whole text', () => {
  // `String.raw` keeps the backslashes, which matter because the line must equal one of
  // `OWN_CHECKS` character by character. That comparison comes before the search for shell signs,
  // which would turn this line away for its pipes and brackets.
  const check = String.raw`python3 -m compileall -q -x "(^|[\/])(\.venv|venv|env|node_modules|\.git|build|dist|__pycache__)([\/]|$)" .`;
  expect(classifyCommand(check).verdict).toBe('safe');
  // Anything added ends the equality, so the line falls through to the shell signs.
  expect(classifyCommand(`${check}; rm x`).verdict).toBe('unknown');
});

// The rows leave `classifyCommand` by different ways: the empty line before any words are cut,
// `make` through its table, and `rm x` through `dangerOf`, whose text follows the quoted name. The
// agent is told these sentences, so they are compared whole.
test.each([
  ['', 'Empty command.'],
  ['npm test', 'npm runs the project\'s "test" script.'],
  ['mvn clean verify', 'Maven clean verify builds, tests or inspects the project.'],
  ['make', "make runs the project's default target."],
  ['npx -y', 'npx with nothing to run.'],
  ['git log --output=x', '"--output=x" is not among the options that "git log" may have unasked.'],
  [
    'npm i lodash',
    '"npm i lodash" installs a named package ad hoc — add it to the project manifest with a file edit, then restore dependencies.',
  ],
  ['rm x', '"rm" deletes files — use the delete_file action, which respects protected paths.'],
])('gives the reason for %j', (command, reason) => {
  expect(classifyCommand(command).reason).toBe(reason);
});

test('tells servers from what is refused for other reasons', () => {
  // `npm publish` and `rm x` are unsafe as well, so the verdict alone could not tell them from
  // servers.
  const servers = ['npm run dev', 'mvn spring-boot:run', 'npm publish', 'rm x'].filter(
    (command) => classifyCommand(command).isServer,
  );
  expect(servers).toEqual(['npm run dev', 'mvn spring-boot:run']);
});

// `npm run watch` keeps its family although `watch` is in `NEVER_ALIKE_RE`, because behind `npm
// run` it names a script. `uv run python tool.py` has none, since there `python` is a program that
// runs any code. `terraform -version` falls back to the bare program, which `npx -y prettier a.ts`
// may not do because `npx` needs a subcommand.
test.each([
  ['npm test -- a', 'npm test'],
  ['npm run docs:api x', 'npm run docs:api'],
  ['go run main.go', 'go run'],
  ['terraform -version', 'terraform'],
  ['node tool.js x', 'node tool.js'],
  ['python3 -m django check', 'python3 -m django'],
  ['npm run watch', 'npm run watch'],
  ['uv run pytest -q', 'uv run pytest'],
  ['uv run python tool.py', undefined],
  ['npx prettier a.ts', 'npx prettier'],
  ['npx -y prettier a.ts', undefined],
  ['/bin/bash -c "echo hi"', undefined],
  ['find src', undefined],
  ['cp a b', undefined],
  ['npm test && rm x', undefined],
  ['npm "test"', undefined],
  ['git -C x log', undefined],
])('an approval of %j covers %s', (command, family) => {
  expect(commandFamily(command)).toBe(family);
});
