import { expect, test } from 'vitest';

import { classifyCommand } from './command-safety';

/** Commands between commas, by what becomes of them. */
const CASES = {
  safe: [
    'npm test, NPM test, npm install, npm ci, npm run, pnpm lint, yarn build, bun vitest run',
    'npx vite build, npx tsc@5 --noEmit, pnpm exec -- eslint src, npm run docs',
    'mvn clean verify, mvn -v, mvn -Pprod install, mvn -pl deploy test, gradle, ./gradlew :app:test',
    'git status, go version, cargo clippy, dotnet publish, dart pub get, bundle exec rspec',
    'node --test, node --version, python -m pytest -q, python3 --version, make, make -C run all',
    'docker compose config, vendor/bin/phpunit, tsc.cmd, ls -la, composer run lint',
  ],
  unsafe: [
    'pnpm dev, npm run start, npm i lodash, npm install -g eslint, npm publish, yarn npm publish',
    'yarn workspace api deploy, npx vite, npx tsc -w, pnpm dlx tsc --watch, npx lerna publish',
    'mvn spring-boot:run, mvn deploy, ./gradlew bootRun, gradle build --continuous',
    'gradlew.bat publishToMavenLocal, git push, cargo install x, flutter run, dart pub publish',
    'bundle exec rake && ls, bundle exec rm x, npm test && npm run lint, echo $HOME, docker ps',
    'rm -rf build, python3 -m http.server 8000, python -m pip install x, make deploy, make serve',
    'composer run-script deploy, ls > x, npm test\nrm x',
  ],
  unknown: [
    'npm start, npx cowsay, npx -y, npx rimraf src, yarn rimraf src, bun ./tool.ts, yarn node x',
    'mvn exec:java, mvn, git commit -m x, CI=1 npm test, node tool.js, node tool.js --test',
    'node tool.js --version, java -jar x.jar --version, python x.py --version, python manage.py test',
    'bundle exec rails s, bundle exec, /usr/bin/git status, mvn -v -f x.xml, terraform apply',
  ],
};

test.each(
  Object.entries(CASES).flatMap(([verdict, lines]) =>
    lines.flatMap((line) => line.split(', ').map((command) => [verdict, command])),
  ),
)('%s: %s', (verdict, command) => {
  expect(classifyCommand(command)).toMatchObject({ verdict });
});

test.each([
  ['', 'Empty command.'],
  ['npm test', 'npm runs the project\'s "test" script.'],
  ['mvn clean verify', 'Maven clean verify builds, tests or inspects the project.'],
  ['npx -y', 'npx with nothing to run.'],
  [
    'npm i lodash',
    '"npm i lodash" installs a named package ad hoc — add it to the project manifest with a file edit, then restore dependencies.',
  ],
  ['rm x', '"rm" deletes files — use the delete_file action, which respects protected paths.'],
])('gives the reason for %j', (command, reason) => {
  expect(classifyCommand(command).reason).toBe(reason);
});

test('tells servers from what is refused for other reasons', () => {
  const servers = ['npm run dev', 'mvn spring-boot:run', 'npm publish', 'rm x'].filter(
    (command) => classifyCommand(command).isServer,
  );
  expect(servers).toEqual(['npm run dev', 'mvn spring-boot:run']);
});
