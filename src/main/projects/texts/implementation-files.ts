import { startOf } from '#shared/text/start-of';

import { isRequirementsHeading } from './acceptance-criteria';
import { extractExpectedPaths } from './expected-paths';
import { trimJavaPackage } from './java-package';
import { specLines } from './spec-lines';

/** What is known of a project's files. */
export interface ProjectLayout {
  readonly projectName?: string | undefined;
  /** That of its sources, from `detectJavaBasePackage`. */
  readonly javaPackage?: string | null | undefined;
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
  if (extractExpectedPaths(content).length > 0) return content;
  const context = `${projectHint}\n${title}\n${content}`;
  const javaRoot = resolveJavaBasePackage(context, layout).replaceAll('.', '/');
  const items = inferImplementationPaths(context, title, javaRoot).map(
    (path) => `- Create or update \`${path}\`.\n`,
  );
  const section = `## Implementation Files\n\n${items.join('')}`;
  const requirements = specLines(content).find(
    ({ heading }) => heading && isRequirementsHeading(heading.title),
  );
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

export function resolveJavaBasePackage(
  context: string,
  { projectName = '', javaPackage }: ProjectLayout,
): string {
  if (javaPackage) return javaPackage;
  for (const pattern of PACKAGES) {
    const found = pattern.exec(context)?.[1];
    if (found) return trimJavaPackage(found.replaceAll('/', '.'));
  }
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
  readonly javaRoot: string;
  readonly isTest: boolean;
  readonly mentions: (...words: string[]) => boolean;
}

interface Stack {
  readonly isMeant: (context: string) => boolean;
  readonly paths: (names: Names) => readonly string[];
}

const mentionsOf =
  (context: string) =>
  (...words: string[]): boolean =>
    new RegExp(`\\b(?:${words.join('|')})\\b`).test(context);

const named =
  (...words: string[]) =>
  (context: string): boolean =>
    mentionsOf(context)(...words);

/** The word "go" alone is no language: people go to pages. */
const GO =
  /\b(?:golang|go\.mod|go (?:modules?|packages?|services?|servers?|programs?|backend|cli|api|code)|(?:written in|using) go)\b/;

/** The first that a text means decides. */
const STACKS: readonly Stack[] = [
  { isMeant: named('spring\\s*boot', 'java', 'maven', 'gradle'), paths: javaPaths },
  {
    isMeant: named('react', 'next\\.js', 'nextjs', 'tsx'),
    paths: ({ slug, className, isTest }) =>
      isTest
        ? [`src/features/${slug}/${slug}.test.tsx`]
        : [`src/features/${slug}/${className}.tsx`, `src/features/${slug}/${slug}.css`],
  },
  {
    isMeant: named('vue', 'nuxt'),
    paths: ({ className }) => [`src/components/${className}.vue`],
  },
  {
    isMeant: named('angular'),
    paths: ({ slug }) =>
      ['ts', 'html', 'scss'].map((type) => `src/app/${slug}/${slug}.component.${type}`),
  },
  {
    isMeant: named('python', 'fastapi', 'django', 'flask'),
    paths: ({ slug, isTest }) => {
      const module = slug.replaceAll('-', '_');
      return [isTest ? `tests/test_${module}.py` : `src/${module}.py`];
    },
  },
  {
    isMeant: (context) => GO.test(context),
    paths: ({ slug, isTest }) => [`internal/${slug}/${slug}${isTest ? '_test' : ''}.go`],
  },
  {
    isMeant: named('html', 'css', 'javascript', 'browser'),
    paths: ({ slug }) => ['html', 'css', 'js'].map((type) => `src/${slug}.${type}`),
  },
  {
    isMeant: () => true,
    paths: ({ slug, isTest }) => [isTest ? `tests/${slug}.test.ts` : `src/${slug}.ts`],
  },
];

const TESTS = ['tests?', 'testing'];

export function inferImplementationPaths(
  context: string,
  title: string,
  javaRoot: string,
): string[] {
  const text = context.toLowerCase();
  const mentions = mentionsOf(text);
  const names = {
    slug: fileSlug(title),
    className: pascalCase(title) || 'Feature',
    javaRoot,
    mentions,
  };
  const stack = STACKS.find(({ isMeant }) => isMeant(text));
  const pathsOf = (isTest: boolean) => stack?.paths({ ...names, isTest }) ?? [];
  if (mentionsOf(title.toLowerCase())(...TESTS, 'quality', 'verification', 'qa')) {
    return [...pathsOf(true)];
  }
  // Most specs want to be tested, but few are about nothing else.
  return [...new Set([...pathsOf(false), ...(mentions(...TESTS) ? pathsOf(true) : [])])];
}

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
  return paths.length > 0 ? paths : [service];
}

/** In any script: specs in one language must not all be told to write the same file. */
const WORD = /[\p{L}\p{M}\p{N}]+/gu;

export const fileSlug = (title: string): string =>
  startOf((title.toLowerCase().match(WORD) ?? []).join('-'), 80) || 'feature';

export const pascalCase = (title: string): string =>
  startOf(
    (title.match(WORD) ?? []).map((word) => word.charAt(0).toUpperCase() + word.slice(1)).join(''),
    100,
  );
