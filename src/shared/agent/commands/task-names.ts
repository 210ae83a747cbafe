/*
 * Judges scripts, make targets, Gradle tasks and Maven goals by their names, since what they run
 * is not looked at here. The judges for single names return undefined when they have no objection,
 * `firstOf` stops at the first objection in a list, and the exported functions turn undefined into
 * a `safe` verdict. Scripts, targets and tasks share `judgeTask`; Maven has a fixed list of goals
 * instead.
 */
import { shorten } from '../texts';
import {
  type CommandVerdict,
  isPublishName,
  judgeName,
  publishes,
  safe,
  serves,
  unknown,
} from './verdict';

/** What the scripts, targets and tasks of projects begin with that only build or check. */
const CHECKS = new Set(
  'all assemble build bundle check checks checkstyle clean codegen compile cover coverage dependencies detekt dist doc docs e2e eslint fix fmt format generate integration jacoco jar javadoc ktlint lint package pmd prettier rspec rubocop spec specs spotbugs spotless stylelint tasks test tests tsc type typecheck types typing unit validate verify vet war'.split(
    ' ',
  ),
);
/**
 * Tested against one part of a name at a time, so `build:push` has a match and `pushups` has none.
 */
const REACHES_OUT_RE = /^(?:deploy|publish|upload|push)$/;

/** Goes by what the name says: `test:unit` checks, `deploy:prod` publishes, `db:reset` is asked. */
function judgeTask(name: string, called: string): CommandVerdict | undefined {
  const found = judgeName(name, called);
  if (found) return found;
  // Splits at signs and before capitals: `test:unit` gives `test` and `unit`, `compileJava` gives
  // `compile` and `java`.
  const parts = name.split(/[:._-]|(?=[A-Z])/).map((part) => part.toLowerCase());
  // Must precede the check of the first part, or `test:watch` would pass as a test.
  if (parts.includes('watch')) return serves(called);
  // The first part has to be a known check and no part may reach out: `build:docs` passes,
  // `build:upload` is asked. A name that is empty or begins with a separator has an empty first
  // part, and is asked too.
  return CHECKS.has(parts[0] ?? '') && !parts.some((part) => REACHES_OUT_RE.test(part))
    ? undefined
    : unknown(`${called} is the project's own, and its name does not say that it only checks.`);
}

/**
 * Later names are not judged once one has a verdict. An empty list gives undefined, which callers
 * take for no objection.
 */
const firstOf = (
  names: readonly string[],
  judge: (name: string) => CommandVerdict | undefined,
): CommandVerdict | undefined => {
  for (const name of names) {
    const found = judge(name);
    if (found) return found;
  }
  return undefined;
};

/** The first word is a script of the project; the others are for it. */
export function judgeScript([name]: readonly string[], called: string): CommandVerdict {
  // `called` may be more than the program: `npm run` gives `npm`.
  const [runner = ''] = called.split(' ');
  if (!name) return safe(`${called} lists the project's scripts.`);
  // Shortened for the message only; the judgement below is on the full name.
  const script = shorten(name);
  return (
    judgeTask(name, `The "${script}" script`) ??
    safe(`${runner} runs the project's "${script}" script.`)
  );
}

/** The targets of make and its like. A number is what `-j 4` has. */
export const judgeTargets = (words: readonly string[], called: string): CommandVerdict =>
  firstOf(words, (name) =>
    /^\d+$/.test(name) ? undefined : judgeTask(name, `The "${shorten(name)}" target`),
  ) ?? safe(`${called} runs the project's ${words.join(' ') || 'default'} target.`);

/** Tasks of Gradle, with the path of their project: `:app:test`. */
export const judgeTasks = (words: readonly string[]): CommandVerdict =>
  firstOf(words, (task) => {
    // `:app:test` gives `test`, and a task without a path gives itself.
    const name = task.split(':').at(-1) ?? '';
    const shown = `"${shorten(task)}"`;
    // Meets names like `bootRun`. The capital counts, so a bare `run` is left to `judgeTask`.
    return name.endsWith('Run') ? serves(shown) : judgeTask(name, shown);
  }) ??
  safe(
    words.length > 0
      ? `Gradle ${words.join(' ')} builds, tests or inspects the project.`
      : 'Gradle with no task (help).',
  );

/**
 * Compared exactly, capitals included, as in `compiler:testCompile`. A goal with its plugin's full
 * coordinates is not found here and is asked.
 */
const MAVEN_GOALS = new Set(
  'validate initialize generate-sources process-sources generate-resources process-resources compile process-classes generate-test-sources process-test-sources generate-test-resources process-test-resources test-compile process-test-classes test prepare-package package pre-integration-test integration-test post-integration-test verify install clean site checkstyle:check checkstyle:checkstyle compiler:compile compiler:testCompile dependency:analyze dependency:go-offline dependency:list dependency:resolve dependency:tree enforcer:enforce failsafe:integration-test failsafe:verify fmt:check fmt:format help:active-profiles help:effective-pom jacoco:check jacoco:report pmd:check pmd:pmd spotbugs:check spotless:apply spotless:check surefire:test'.split(
    ' ',
  ),
);

export function judgeGoals(goals: readonly string[]): CommandVerdict {
  // Unlike Gradle, which shows its help without a task, Maven without a goal is asked.
  if (goals.length === 0) return unknown('Maven with no goal.');
  const judgeGoal = (goal: string): CommandVerdict | undefined => {
    const parts = goal.split(':');
    // Undefined for a plain phase such as `verify`, which has no colon.
    const plugin = parts.length > 1 ? parts[0] : undefined;
    const shown = `"${shorten(goal)}"`;
    const name = parts.at(-1) ?? '';
    // Catches `deploy`, `site-deploy` and `deploy:deploy` by their ending, and each goal of the
    // `release` plugin, such as `release:prepare`, by its prefix.
    if (/deploy$/i.test(name) || plugin === 'release' || isPublishName(name)) {
      return publishes(shown);
    }
    // Only for goals of a plugin: `spring-boot:run` is a server, while a bare `run` is no phase in
    // the list and ends as unknown.
    if (plugin && /^(?:run|start|dev|watch)$/i.test(name)) return serves(shown);
    return MAVEN_GOALS.has(goal)
      ? undefined
      : unknown(`${shown} is not one of the goals that only build or check.`);
  };
  // One objection decides for the whole line: `clean verify` passes, `clean deploy` is refused for
  // its second goal.
  return (
    firstOf(goals, judgeGoal) ??
    safe(`Maven ${goals.join(' ')} builds, tests or inspects the project.`)
  );
}
