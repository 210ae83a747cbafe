/*
 * Describes the app that standardizes formatting, by handing javaServiceApp its texts, branch
 * prefix, limits, allowed commands and the prompt for the coding agent. The prompt is put together
 * on each call of codeFormatApp, when the constants that stand below that function have their
 * values; calling it while this module still loads would fail. The settings tables become an XML
 * profile inside the prompt. The allowlist holds nine commands, three programs with three goals
 * each, and the prompt names the same ones in words, so both have to change together. The coding
 * step gets 5400 seconds, half of the 180 minutes given as timeoutMinutes.
 */
import type { BuiltInApp } from '../built-in-app';
import { CODE_FORMAT } from '../built-in-ids';
import { javaServiceApp } from './java-service-app';

/** Formats a Java service on a branch of its own, and has its build keep it so. */
export const codeFormatApp = (): BuiltInApp =>
  javaServiceApp({
    ...CODE_FORMAT,
    name: 'Code Format',
    description:
      'Clone a Spring Boot microservice, create a hotfix/ORV-apply-format-<service> branch, and run a coding agent that establishes repository-local checkstyle.xml/format.xml/.editorconfig and Maven enforcement, normalizing existing source formatting only.',
    formDescription: 'The repository to standardize formatting and Checkstyle configuration on.',
    helpText:
      'The Spring Boot microservice to standardize formatting and Checkstyle on. Cloned on its default branch; the agent works on a new hotfix/ORV-apply-format-<service> branch and never touches main.',
    sectionDescription:
      'Paste the repository this run should standardize formatting and Checkstyle on.',
    submitLabel: 'Start formatting run',
    workflowDescription:
      'Clones the given Spring Boot microservice repository, creates a hotfix/ORV-apply-format-<service> branch, then runs a coding agent that establishes repository-local checkstyle.xml/format.xml/.editorconfig, wires Maven enforcement, and normalizes existing source formatting only — without changing business logic, APIs, or behavior — then notifies the desktop once it finishes.',
    timeoutMinutes: 180,
    branchStep: 'Create format-standardization branch',
    branchPrefix: 'hotfix/ORV-apply-format-',
    codingStep: 'Standardize formatting and Checkstyle',
    codingTimeoutSeconds: 5400,
    goal: codeFormatPrompt(),
    commands: { commandPolicy: 'allowlist', commandAllowlist: MAVEN_COMMANDS.join('\n') },
    doneMessage:
      'Formatting and Checkstyle standardization finished for {{ results.primaryRepository.name }} on branch {{ results.gitBranch.branch }}. Review the changes, then run mvn clean verify yourself before committing and pushing.',
  });

/** With Maven itself, and with its wrapper on Unix and Windows. */
const MAVEN_COMMANDS = ['mvn', './mvnw', 'mvnw.cmd'].flatMap((program) =>
  ['validate', 'test', 'clean verify'].map((goals) => `${program} ${goals}`),
);

/**
 * The formatter's own defaults rewrite far more than that: they put a blank before the colon of each
 * `case`, and join what people wrapped.
 */
const FORMATTER_SETTINGS = {
  'tabulation.char': 'space',
  'tabulation.size': '4',
  'indentation.size': '4',
  lineSplit: '120',
  join_wrapped_lines: 'false',
  'comment.format_javadoc_comments': 'false',
  'comment.format_block_comments': 'false',
  'comment.format_line_comments': 'false',
  use_on_off_tags: 'true',
  alignment_for_enum_constants: '49',
  insert_space_before_colon_in_case: 'do not insert',
  insert_space_before_colon_in_default: 'do not insert',
  insert_space_before_colon_in_labeled_statement: 'do not insert',
};

/** What may stay on the line of its opening brace when it is empty. */
const EMPTY_ON_ONE_LINE = [
  'lambda_body_block',
  'loop_body_block',
  'method_body',
  'type_declaration',
  'record_declaration',
  'record_constructor',
  'anonymous_type_declaration',
  'enum_declaration',
  'annotation_declaration',
];

/**
 * Turns the two tables above into the profile that step 3 of the prompt shows to the agent as the
 * start of its format.xml. The order of FORMATTER_SETTINGS matters here: the prompt tells the
 * agent to adapt "the first four settings", which are the tabulation character, the two sizes and
 * the line length. A new entry placed before them would shift that sentence onto the wrong lines,
 * so add entries after lineSplit. The prompt also asks to leave the settings for wrapped lines and
 * comments alone, which refers to join_wrapped_lines and the three comment entries.
 */
function formatterProfile(): string {
  // Both tables become pairs of id and value first, so that one mapping can write them all: 13
  // settings and 9 parts give 22 lines. The part method_body, for example, becomes
  // keep_method_body_on_one_line with the value one_line_if_empty, and then gets the prefix
  // org.eclipse.jdt.core.formatter. The tables therefore hold short ids, and an id that already
  // had the prefix would carry it twice. Ids and values go into the attributes unescaped, so they
  // must not contain a double quote, an ampersand or an opening angle bracket.
  const settings = [
    ...Object.entries(FORMATTER_SETTINGS),
    ...EMPTY_ON_ONE_LINE.map((part) => [`keep_${part}_on_one_line`, 'one_line_if_empty']),
  ].map(
    ([id, value]) => `    <setting id="org.eclipse.jdt.core.formatter.${id}" value="${value}"/>`,
  );
  // The XML declaration follows the backtick directly, because XML allows nothing before it, not
  // even a line break. The lines below stand at the left margin since every blank inside a
  // template literal becomes part of the text. The settings are inserted without indentation here:
  // each already starts with the four spaces that place it inside the profile element. There is no
  // line break after the closing tag, as the prompt has its own blank lines around the place where
  // it inserts this text.
  return `<?xml version="1.0" encoding="UTF-8" standalone="no"?>
<profiles version="22">
  <profile kind="CodeFormatterProfile" name="Project" version="22">
${settings.join('\n')}
  </profile>
</profiles>`;
}

/** The formatter runs as a part of the build, since the agent may start nothing else. */
const codeFormatPrompt =
  () => `Give this Spring Boot microservice one format, and a build that keeps it. It is built with Maven, and runs in production.

# What the result has to be

- In the sources, only blanks and line breaks change. Whoever reviews the change with white space ignored sees nothing but line breaks that moved.
- "mvn validate" fails for everybody as soon as a source is not formatted, and passes now.
- The rules lie in this repository, in three files beside the main pom.xml: format.xml for the formatter, checkstyle.xml for Checkstyle, .editorconfig for editors. Nothing is read from another place.

# What stays as it is

- Business logic, APIs and behavior. Do not rename, reorder or remove anything, imports, modifiers and annotations too; add no braces; leave the words and the lines of comments alone.
- Sources are formatted by the formatter, never by hand: that is slower, and slips.
- Everything else in the pom.xml: dependencies, versions, profiles, and the order of its elements.
- Generated code, resources and the line endings of files.
- The branch that is checked out. Do not switch to another one, commit or push.

# The commands that you have

"mvn validate", "mvn test" and "mvn clean verify", or the same with ./mvnw (on Windows mvnw.cmd) where the repository has the wrapper. Options come after the goal, as in "mvn validate -q". Everything else is refused, a goal of the formatter too. So it runs as a part of "validate".

# How to work

1. Read the pom.xml with its parent and modules, and whatever the repository has of format.xml, checkstyle.xml, .editorconfig and formatter plugins. Take over the rules that are there. For the others, look into several sources and choose what most of them do already: the smaller the change, the better.
2. Run "mvn test". If it fails before you have changed anything, note how.
3. Write format.xml, a profile of the Eclipse formatter:

${formatterProfile()}

   Adapt the first four settings to the sources, and add others where most sources agree on something else. Those for wrapped lines and comments keep them as people wrote them: leave them.
4. Add the plugin net.revelc.code.formatter:formatter-maven-plugin to the build of the pom.xml, in a version that runs on the JDK of this project. Set its configFile to format.xml, with a path that holds for every module, its lineEnding to KEEP, and its encoding to that of the sources. Bind its goal "format" to the phase "validate".
5. Run "mvn validate". This formats all sources. Read some of the changed ones. If something other than blanks and line breaks has changed, or a file reads worse than before, mend format.xml and run it again.
6. Replace the goal "format" by "validate", which changes nothing and fails when a source is not formatted. Run "mvn validate": that it passes proves that formatting again leaves the sources unchanged.
7. Write checkstyle.xml and add the maven-checkstyle-plugin, with its goal "check" in the phase "validate", the test sources included, and violations that fail the build. Take only rules that the formatter fulfils by itself: WhitespaceAround with empty blocks allowed, WhitespaceAfter, NoWhitespaceBefore, GenericWhitespace, MethodParamPad, ParenPad, OneStatementPerLine, LeftCurly and RightCurly. If the repository has a checkstyle.xml, keep its rules. Where a rule and the formatter contradict each other, the formatter wins: leave that rule out, and name it at the end.
8. Write .editorconfig with the same indentation, length of lines and encoding.
9. Run "mvn clean verify". Mend what your change has broken, and run it again until it passes or fails only as it did in step 2.

If a plugin cannot be downloaded or does not run here, take it out of the pom.xml again rather than leave a build that fails.

# At the end

Sum up in a few sentences: which rules now hold, how many sources were formatted, how the last "mvn clean verify" ended, and what people should know before they merge, such as rules that you left out. If the build does not check the format yet, say so first, and why. Never report a run that you have not made.`;
