/*
 * Chooses source paths for a spec that names none and writes them into its text as a section. The
 * choice runs in two stages: `stackOf` picks a technology from the files present and the words
 * used, then that entry of `STACKS` builds paths from the title. Java needs a base package as
 * well, which is settled beforehand from the layout, the text or the project name. Word tests
 * expect text in lower case, which `inferImplementationPaths` takes care of. Nothing here touches
 * the disk, so the same input gives the same paths.
 */
import { startOf } from '#shared/text/start-of';

import { isRequirementsHeading } from './acceptance-criteria';
import { namedPaths } from './expected-paths';
import { trimJavaPackage } from './java-package';
import { specLines } from './spec-lines';

/** What is known of a project's files. */
export interface ProjectLayout {
  readonly projectName?: string | undefined;
  /** That of its sources, from `detectJavaBasePackage`. */
  readonly javaPackage?: string | null | undefined;
  /** The paths of what its folder holds. */
  readonly files?: readonly string[];
}

/**
 * A spec that names no file to write gets a list of them, so that the agent keeps to the project's
 * layout. `projectHint` says what the project is about.
 */
export function ensureImplementationFiles(
  content: string,
  title: string,
  projectHint = '',
  layout: ProjectLayout = {},
): string {
  // This also makes a second run harmless when the paths added by the first are recognised: the
  // text then comes back as it is.
  if (namedPaths(content).length > 0) return content;
  const context = `${projectHint}\n${title}\n${content}`;
  // Uses the context in its original case, since the last of the package patterns looks for a
  // class name with a capital.
  const javaRoot = resolveJavaBasePackage(context, layout).replaceAll('.', '/');
  const items = inferImplementationPaths(context, title, javaRoot, {
    hint: projectHint,
    files: layout.files,
  }).map((path) => `- Create or update \`${path}\`.\n`);
  const section = `## Implementation Files\n\n${items.join('')}`;
  const requirements = specLines(content).find(
    ({ heading }) => heading && isRequirementsHeading(heading.title),
  );
  // Without requirements the section goes to the end, behind exactly one added blank line if the
  // text ends in at most one line break.
  if (!requirements) return `${content}${content.endsWith('\n') ? '' : '\n'}\n${section}`;
  const before = content.slice(0, requirements.start).trimEnd();
  return `${before}\n\n${section}\n${content.slice(requirements.start)}`;
}

const SEGMENT = '[a-z][a-z0-9_]*';
/** Where a text tells its Java package, the surest place first. */
const PACKAGES = [
  new RegExp(`\\bpackage\\s+(${SEGMENT}(?:\\.${SEGMENT})+)\\s*;`),
  new RegExp(`\\b((?:com|org|net|io|dev)(?:\\.${SEGMENT})+)\\b`),
  new RegExp(`src/main/java/(${SEGMENT}(?:/${SEGMENT})*)/[A-Z]`),
];

/**
 * A package from the layout wins, then one found in the text, then one made from the project name.
 * The text may yield "com.acme.shop.service" or "com/acme/shop/service"; both end up as
 * "com.acme.shop".
 */
export function resolveJavaBasePackage(
  context: string,
  { projectName = '', javaPackage }: ProjectLayout,
): string {
  if (javaPackage) return javaPackage;
  for (const pattern of PACKAGES) {
    const found = pattern.exec(context)?.[1];
    if (found) return trimJavaPackage(found.replaceAll('/', '.'));
  }
  // "2nd Shop!" becomes "2ndshop" and then "ndshop", as a segment may not start with a digit. A
  // name without Latin letters leaves nothing, which gives "com.app".
  const name = projectName
    .toLowerCase()
    .replace(/[^a-z0-9]/g, '')
    .replace(/^\d+/, '')
    .slice(0, 40);
  return `com.${name || 'app'}`;
}

/** What a spec's files are called. */
interface Names {
  readonly slug: string;
  readonly className: string;
  /**
   * With slashes, such as "com/shop", because it goes into paths.
   */
  readonly javaRoot: string;
  readonly isTest: boolean;
  /**
   * Looks for whole words in the lower-cased context, which is more than the title.
   */
  readonly mentions: (...words: string[]) => boolean;
}

interface Stack {
  /** Its sources, which tell that a folder is built with it. */
  readonly sources: RegExp;
  /** Whether a text names it. Without this it is found by its sources alone. */
  readonly isMeant?: (context: string) => boolean;
  readonly paths: (names: Names) => readonly string[];
}

/**
 * The words are pieces of a regular expression, not escaped: "tests?" matches both forms, and a
 * literal dot needs a backslash. There is no `i` flag, so the text must be in lower case already.
 */
const mentionsOf =
  (context: string) =>
  (...words: string[]): boolean =>
    new RegExp(`\\b(?:${words.join('|')})\\b`).test(context);

const named =
  (...words: string[]) =>
  (context: string): boolean =>
    mentionsOf(context)(...words);

const namesNode = named('node(?:\\.?js)?');

/** The word "go" alone is no language: people go to pages. */
const GO =
  /\b(?:golang|go\.mod|go (?:modules?|packages?|services?|servers?|programs?|backend|cli|api|code)|(?:written in|using) go)\b/;
/**
 * No word boundary can follow "#" before a space, so "c#" has none behind it. ".net" must not
 * follow a word character, which keeps out domain names; "asp.net" is therefore listed separately.
 */
const C_SHARP = /\bc#|(?<!\w)\.net\b|\b(?:asp\.net|csharp|dotnet)\b/;

const snakeCase = (slug: string): string => slug.replaceAll('-', '_');

/**
 * Has a name of its own because `stackOf` also falls back on it, as it does on the one for
 * JavaScript.
 */
const TYPESCRIPT: Stack = {
  sources: /\.[cm]?ts$/,
  isMeant: named('typescript'),
  paths: ({ slug, isTest }) => [isTest ? `tests/${slug}.test.ts` : `src/${slug}.ts`],
};
const JAVASCRIPT: Stack = {
  sources: /\.[cm]?js$/,
  isMeant: named('javascript'),
  paths: ({ slug, isTest }) => [isTest ? `tests/${slug}.test.js` : `src/${slug}.js`],
};

/** The first that a text means decides. */
const STACKS: readonly Stack[] = [
  {
    sources: /\.java$/,
    isMeant: named('spring\\s*boot', 'java', 'maven', 'gradle'),
    paths: javaPaths,
  },
  {
    sources: /\.[jt]sx$/,
    // People react to messages, too.
    isMeant: named('react(?! to\\b)', 'next\\.js', 'nextjs', 'tsx'),
    paths: ({ slug, className, isTest }) =>
      isTest
        ? [`src/features/${slug}/${slug}.test.tsx`]
        : [`src/features/${slug}/${className}.tsx`, `src/features/${slug}/${slug}.css`],
  },
  {
    sources: /\.vue$/,
    isMeant: named('vue', 'nuxt'),
    paths: ({ className }) => [`src/components/${className}.vue`],
  },
  {
    sources: /\.component\.ts$/,
    isMeant: named('angular'),
    paths: ({ slug }) =>
      ['ts', 'html', 'scss'].map((type) => `src/app/${slug}/${slug}.component.${type}`),
  },
  {
    sources: /\.py$/,
    isMeant: named('python', 'fastapi', 'django', 'flask'),
    paths: ({ slug, isTest }) => [
      isTest ? `tests/test_${snakeCase(slug)}.py` : `src/${snakeCase(slug)}.py`,
    ],
  },
  {
    sources: /\.go$/,
    // The plain word list would not do here, as "go" needs its neighbours to count.
    isMeant: (context) => GO.test(context),
    paths: ({ slug, isTest }) => [`internal/${slug}/${slug}${isTest ? '_test' : ''}.go`],
  },
  {
    sources: /\.php$/,
    isMeant: named('php', 'laravel', 'symfony'),
    paths: ({ className, isTest }) => [
      isTest ? `tests/${className}Test.php` : `src/${className}.php`,
    ],
  },
  {
    sources: /\.rs$/,
    isMeant: named('rust', 'cargo'),
    paths: ({ slug, isTest }) => [`${isTest ? 'tests' : 'src'}/${snakeCase(slug)}.rs`],
  },
  {
    sources: /\.cs$/,
    isMeant: (context) => C_SHARP.test(context),
    paths: ({ className, isTest }) => [
      isTest ? `tests/${className}Tests.cs` : `src/${className}.cs`,
    ],
  },
  TYPESCRIPT,
  {
    sources: /\.html?$/,
    // "javascript" alone means a page in the browser, but together with Node it falls through to
    // the plain script entry further down.
    isMeant: (context) =>
      mentionsOf(context)('html', 'css', 'browser') ||
      (mentionsOf(context)('javascript') && !namesNode(context)),
    paths: ({ slug }) => ['html', 'css', 'js'].map((type) => `src/${slug}.${type}`),
  },
  JAVASCRIPT,
  ...['rb', 'kt', 'swift', 'dart', 'scala', 'lua', 'ex', 'c', 'cpp'].map((ending) => ({
    sources: new RegExp(`\\.${ending}$`),
    // These have no `isMeant`, so words never select them. Being last, they also lose a tie in the
    // number of files.
    paths: ({ slug }: Names) => [`src/${snakeCase(slug)}.${ending}`],
  })),
];

/**
 * Sources that are there decide, and words choose among them. In an empty folder the project's own words
 * come first.
 */
function stackOf(context: string, hint: string, files: readonly string[]): Stack {
  const meant = (stacks: readonly Stack[], text: string) =>
    stacks.find(({ isMeant }) => isMeant?.(text));
  // One file can count for several entries: "a.component.ts" is a source of both Angular and
  // TypeScript.
  const used = STACKS.map((stack) => ({
    stack,
    count: files.filter((path) => stack.sources.test(path)).length,
  })).filter(({ count }) => count > 0);
  if (used.length > 0) {
    // Sorting is stable, so on a tie the entry that stands earlier in `STACKS` wins, such as
    // Angular over TypeScript. The default is never reached, since the list is not empty.
    const [{ stack: mostUsed } = { stack: TYPESCRIPT }] = used.toSorted(
      (one, other) => other.count - one.count,
    );
    // With two Python files and one Vue file, a text that says "vue" gets Vue. A text that says
    // "rust" gets Python, the most used, because Rust has no file there.
    return (
      meant(
        used.map(({ stack }) => stack),
        context,
      ) ?? mostUsed
    );
  }
  const isPlainNode = namesNode(context) && !mentionsOf(context)('typescript');
  const lastResort = isPlainNode ? JAVASCRIPT : TYPESCRIPT;
  // The context contains the hint, so searching it alone would let the order of `STACKS` decide:
  // with the hint "a shop in rust" and a spec that mentions python, Python would win.
  return meant(STACKS, hint) ?? meant(STACKS, context) ?? lastResort;
}

const TESTS = ['tests?', 'testing'];

export function inferImplementationPaths(
  context: string,
  title: string,
  javaRoot: string,
  {
    hint = '',
    files = [],
  }: { readonly hint?: string; readonly files?: readonly string[] | undefined } = {},
): string[] {
  const text = context.toLowerCase();
  const mentions = mentionsOf(text);
  const names = {
    slug: fileSlug(title),
    className: pascalCase(title) || 'Feature',
    javaRoot,
    mentions,
  };
  const stack = stackOf(text, hint.toLowerCase(), files);
  // Some entries ignore `isTest` and return the same paths for both values; the set below keeps
  // such a path from being listed twice.
  const pathsOf = (isTest: boolean) => stack.paths({ ...names, isTest });
  // Only the title is asked here. A word such as "tests" elsewhere in the context adds test files
  // to the others instead of replacing them.
  if (mentionsOf(title.toLowerCase())(...TESTS, 'quality', 'verification', 'qa')) {
    return [...pathsOf(true)];
  }
  // Most specs want to be tested, but few are about nothing else.
  return [...new Set([...pathsOf(false), ...(mentions(...TESTS) ? pathsOf(true) : [])])];
}

/**
 * Collects one group of files for each concern that the context mentions, so a spec can get
 * several. Tests and project setup return early with fixed lists, and setup ignores the title
 * altogether.
 */
function javaPaths({ slug, className, javaRoot, isTest, mentions }: Names): string[] {
  const main = `src/main/java/${javaRoot}`;
  const resources = 'src/main/resources';
  if (isTest) return [`src/test/java/${javaRoot}/${className}Test.java`];
  if (mentions('scaffold', 'foundation', 'setup', 'configuration', 'bootstrap')) {
    return ['pom.xml', `${main}/Application.java`, `${resources}/application.properties`];
  }
  const hasData = mentions('database', 'data model', 'entity', 'repository', 'persistence', 'jpa');
  const hasApi = mentions('api', 'endpoint', 'controller', 'rest');
  const isSecure = mentions('auth', 'security');
  const hasScreen = mentions('ui', 'frontend', 'screen', 'page', 'html', 'web interface');
  const service = `${main}/service/${className}Service.java`;
  const paths = [
    ...(hasData
      ? [`${main}/model/${className}.java`, `${main}/repository/${className}Repository.java`]
      : []),
    ...(hasApi ? [`${main}/controller/${className}Controller.java`] : []),
    ...(hasApi || isSecure || mentions('core', 'service', 'business') ? [service] : []),
    ...(isSecure ? [`${main}/config/SecurityConfig.java`] : []),
    ...(hasScreen
      ? [`${resources}/static/${slug}.html`, `${resources}/static/css/${slug}.css`]
      : []),
  ];
  // A text that matches no group still gets one file to write.
  return paths.length > 0 ? paths : [service];
}

/** In any script: specs in one language must not all be told to write the same file. */
const WORD = /[\p{L}\p{M}\p{N}]+/gu;

/**
 * "Заказы: список" becomes "заказы-список"; a title of signs alone becomes "feature".
 */
export const fileSlug = (title: string): string =>
  startOf((title.toLowerCase().match(WORD) ?? []).join('-'), 80) || 'feature';

/**
 * Only first letters change, so "user API" becomes "UserAPI". May be empty, which the caller has
 * to handle.
 */
export const pascalCase = (title: string): string =>
  startOf(
    (title.match(WORD) ?? []).map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(''),
    100,
  );
