import { findIn, mentions, readText } from '#node/toolchains/folder-files';

import type { CommandPlan } from './command-plan';

/** Starts the archive that a build left, whatever its version is called. */
const RUN_JAR = 'java -jar $(ls target/*.jar | grep -v original | head -n 1)';
const RUN_JAR_ON_WINDOWS = `for /f "delims=" %j in ('dir /b target\\*.jar ^| findstr /v original') do (java -jar "target\\%j" & exit)`;

/** How a project of Maven or Gradle is started; nothing for other folders. */
export function jvmPlan(
  root: string,
  port: number,
  platform = process.platform,
): CommandPlan | undefined {
  const configured = configuredPort(root);
  const build = mavenBuild(root, port, platform) ?? gradleBuild(root, port, platform);
  if (!build) return undefined;
  const { label, bootArgument, command = label } = build;
  const isBoot = bootArgument !== undefined;
  const expectedPort = configured ?? (isBoot ? port : undefined);
  return {
    kind: 'command',
    cwd: root,
    label,
    command: isBoot && !configured ? `${command} ${bootArgument}` : command,
    web: isBoot,
    usePortEnv: !configured,
    ...(expectedPort && { expectedPort }),
  };
}

interface Build {
  readonly label: string;
  readonly command?: string;
  /** Gives a Spring Boot application its port; other programs have none. */
  readonly bootArgument?: string;
}

function mavenBuild(root: string, port: number, platform: string): Build | undefined {
  if (!findIn(root, 'pom.xml')) return undefined;
  const tool = wrapperOr('mvn', root, platform, { windows: 'mvnw.cmd', others: 'mvnw' });
  if (mentions(root, 'pom.xml', 'spring-boot')) {
    const bootArgument = `-Dspring-boot.run.arguments=--server.port=${port}`;
    return { label: `${tool} spring-boot:run`, bootArgument };
  }
  const run = platform === 'win32' ? RUN_JAR_ON_WINDOWS : RUN_JAR;
  return {
    label: `${tool} package + java -jar`,
    command: `${tool} -q package -DskipTests && ${run}`,
  };
}

function gradleBuild(root: string, port: number, platform: string): Build | undefined {
  const file = findIn(root, 'build.gradle.kts', 'build.gradle');
  if (!file) return undefined;
  const tool = wrapperOr('gradle', root, platform, { windows: 'gradlew.bat', others: 'gradlew' });
  return mentions(root, file, 'org.springframework.boot')
    ? { label: `${tool} bootRun`, bootArgument: `--args=--server.port=${port}` }
    : { label: `${tool} run` };
}

/** The project's own copy of its build tool, where it has one. */
function wrapperOr(
  tool: string,
  root: string,
  platform: string,
  names: { readonly windows: string; readonly others: string },
): string {
  const isWindows = platform === 'win32';
  const wrapper = findIn(root, isWindows ? names.windows : names.others);
  if (!wrapper) return tool;
  return isWindows ? wrapper : `./${wrapper}`;
}

const CONFIGURATIONS = [
  'src/main/resources/application.properties',
  'src/main/resources/application.yml',
  'src/main/resources/application.yaml',
  'application.properties',
  'application.yml',
  '.env',
];
const PORT_SETTINGS = [
  /^[ \t]*server\.port[ \t]*[=:][ \t]*(\d{2,5})/m,
  /^[ \t]*server:[ \t]*\r?\n(?:[ \t]+.*\n)*?[ \t]+port:[ \t]*(\d{2,5})/m,
  /^[ \t]*PORT[ \t]*=[ \t]*(\d{2,5})/m,
];

/** The port that the project's own settings name. */
export function configuredPort(root: string): number | null {
  for (const name of CONFIGURATIONS) {
    const text = readText(root, name);
    for (const setting of PORT_SETTINGS) {
      const port = setting.exec(text)?.[1];
      if (port) return Number(port);
    }
  }
  return null;
}
