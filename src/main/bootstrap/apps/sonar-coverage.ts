/*
 * Describes an app that raises test coverage by handing its ids, texts, limits and prompt to
 * javaServiceApp, which builds the app from them. Several values have to agree: the descriptions
 * and the help text spell out the branch that starts with branchPrefix, and doneMessage names the
 * file that the prompt asks the agent to write. The coding step may take 7200 seconds, which is
 * 120 of the 240 minutes for the whole run, so the other steps keep a share. The prompt is a
 * constant further down, so sonarCoverageApp can be called only after the module has loaded.
 */
import type { BuiltInApp } from '../built-in-app';
import { SONAR_COVERAGE } from '../built-in-ids';
import { javaServiceApp } from './java-service-app';

/** Raises the test coverage of a Java service on a branch of its own, for the user to review. */
export const sonarCoverageApp = (): BuiltInApp =>
  javaServiceApp({
    ...SONAR_COVERAGE,
    name: 'Sonar Coverage',
    description:
      'Clone a Spring Boot microservice, create a hotfix/ORV-test-coverage-<service> branch, and run a production-safe coding agent that raises automated test coverage above 90% without changing business logic or API contracts.',
    formDescription: 'The repository to raise Sonar/JaCoCo test coverage on.',
    helpText:
      'The Spring Boot microservice to raise coverage on. Cloned on its default branch; the agent works on a new hotfix/ORV-test-coverage-<service> branch and never touches main.',
    sectionDescription: 'Paste the repository this run should raise Sonar/JaCoCo coverage on.',
    submitLabel: 'Start coverage run',
    workflowDescription:
      'Clones the given Spring Boot microservice repository, creates a hotfix/ORV-test-coverage-<service> branch, then runs a production-safe coding agent that raises automated test coverage above 90% (Sonar/JaCoCo quality gate) without changing any business logic or API contract, and notifies the desktop once it finishes.',
    timeoutMinutes: 240,
    branchStep: 'Create test-coverage branch',
    branchPrefix: 'hotfix/ORV-test-coverage-',
    codingStep: 'Engineer test coverage',
    codingTimeoutSeconds: 7200,
    goal: SONAR_COVERAGE_TEST_PROMPT,
    commands: { commandPolicy: 'safe' },
    doneMessage:
      'Test-coverage engineering finished for {{ results.primaryRepository.name }} on branch {{ results.gitBranch.branch }}. Review the changes and .ai/test-coverage-skill.md before committing and pushing.',
  });

/**
 * The agent gets this text as the goal of the coding step. The limit of 90 % stands here several
 * times and also in the descriptions of the app, so change all of them together. The rules depend
 * on each other: src/main stays frozen and the measure may not be loosened, which leaves new tests
 * as the way to a higher figure, and the JaCoCo plugin is the one change to the pom.xml that is
 * let through. Tests run before the first edit, so that old failures can be told from new ones.
 * Committing is left to the user, as doneMessage says.
 */
const SONAR_COVERAGE_TEST_PROMPT = `Raise the automated test coverage of this Spring Boot microservice above 90 % of its lines, so that its Sonar/JaCoCo quality gate passes. It is built with Maven, and runs in production.

# What counts

Coverage is the measure, not the aim. Each test has to fail when the code that it covers breaks. Before you keep a test, ask which mistake in the code would make it fail; if there is none, write a better one.

- Assert what callers see: returned values, stored records, sent messages, HTTP status and body, the type and message of exceptions. Never only that nothing was thrown, that something is not null, or that a mock was called.
- Cover what can go wrong: every branch, limits, empty and missing input, refused access, and the failures of databases and other services.
- Mock only what lies outside the service. Never mock the class under test.
- Tests run in any order and without a network, never sleep, and use a fixed clock where time matters.

# What stays as it is

- Business logic and the API contract: nothing under src/main changes. If code cannot be tested without a change, or a test shows that it is wrong, leave the code alone, do not write the wrong result into a test, and report it at the end.
- The measure: no new exclusions from coverage, no lower limits, no skipped, disabled or deleted tests, and no annotation that hides code from the report.
- The branch that is checked out. Do not switch to another one, commit or push.

# How to work

1. Read the pom.xml, the existing tests and their style. Use the libraries for tests that are there.
2. Run "mvn test". If tests fail before you have changed anything, note which, and why.
3. Run "mvn verify" and read the figures in target/site/jacoco/jacoco.csv or jacoco.xml. If the build has no JaCoCo report, add the jacoco-maven-plugin to the pom.xml, with its goals "prepare-agent" and "report" bound to "verify", and change nothing else there. Write down the figure before your work.
4. Take the class with the most uncovered lines of business logic. Write its tests, run "mvn test", and mend what fails. Then take the next one.
5. Run "mvn verify" again after every few classes and read the figures anew. Go on until all tests pass and the line coverage is above 90 %.

# What to leave behind

Write .ai/test-coverage-skill.md for whoever adds tests here next: how to run them and read the coverage, the patterns and fixtures that you used, and what is not covered yet, with the reason.

End with a short summary: the measured line coverage before and after, as the JaCoCo report of your last "mvn verify" says; how many tests you added; and the faults in the code that you found. If you did not reach 90 %, or could not measure it, say so and why. Never estimate a figure.`;
