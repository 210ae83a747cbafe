import { OLLAMA_SITE } from './runtime-publisher';

// What the systems differ in: how the runtime is installed, and where it then lies.

/** The systems on which Orvane can install the runtime. */
export const OLLAMA_PLATFORMS = ['win32', 'darwin', 'linux'] as const;
export type OllamaPlatform = (typeof OLLAMA_PLATFORMS)[number];

export const isSupportedPlatform = (platform: string): platform is OllamaPlatform =>
  OLLAMA_PLATFORMS.some((supported) => supported === platform);

export interface InstallerSpec {
  readonly url: string;
  /** What the downloaded file's name ends with. */
  readonly extension: string;
  readonly kind: 'windows-installer' | 'macos-app-archive' | 'linux-script';
}

export const INSTALLER_SPECS: Readonly<Record<OllamaPlatform, InstallerSpec>> = {
  win32: {
    url: `${OLLAMA_SITE}/download/OllamaSetup.exe`,
    extension: '.exe',
    kind: 'windows-installer',
  },
  darwin: {
    url: `${OLLAMA_SITE}/download/Ollama-darwin.zip`,
    extension: '.zip',
    kind: 'macos-app-archive',
  },
  linux: { url: `${OLLAMA_SITE}/install.sh`, extension: '.sh', kind: 'linux-script' },
};

export const installerSpecFor = (platform: OllamaPlatform): InstallerSpec =>
  INSTALLER_SPECS[platform];

/** Keeps the installer from asking anything. */
export const silentInstallArgs = (platform: OllamaPlatform): readonly string[] =>
  platform === 'win32'
    ? ['/VERYSILENT', '/SUPPRESSMSGBOXES', '/NORESTART', '/NOCANCEL', '/SP-']
    : [];

export interface PathEnvironment {
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly home: string;
}

/** Where the runtime's program may lie. The first that exists is it. */
export function executableCandidates(
  platform: OllamaPlatform,
  { env, home }: PathEnvironment,
): string[] {
  switch (platform) {
    case 'win32':
      return present([
        join(localAppData(env), 'Programs', 'Ollama', 'ollama.exe'),
        join(localAppData(env), 'Ollama', 'ollama.exe'),
        join(env['ProgramFiles'], 'Ollama', 'ollama.exe'),
        join(env['ProgramW6432'], 'Ollama', 'ollama.exe'),
        join(env['ProgramFiles(x86)'], 'Ollama', 'ollama.exe'),
      ]);
    case 'darwin':
      return present([
        '/Applications/Ollama.app/Contents/Resources/ollama',
        join(home, 'Applications/Ollama.app/Contents/Resources/ollama'),
        '/Applications/Ollama.app/Contents/MacOS/ollama',
        '/usr/local/bin/ollama',
        // A program that was not started from a terminal does not have this on its search path.
        '/opt/homebrew/bin/ollama',
        join(home, '.ollama/bin/ollama'),
      ]);
    case 'linux':
      return present([
        '/usr/local/bin/ollama',
        '/usr/bin/ollama',
        '/bin/ollama',
        '/opt/ollama/bin/ollama',
        '/snap/bin/ollama',
        join(home, '.local/bin/ollama'),
        join(home, '.ollama/bin/ollama'),
      ]);
  }
}

/** Where the program with a window may lie that runs the runtime in the background. */
export function desktopAppCandidates(
  platform: OllamaPlatform,
  { env, home }: PathEnvironment,
): string[] {
  switch (platform) {
    case 'win32':
      return present([
        join(localAppData(env), 'Programs', 'Ollama', 'ollama app.exe'),
        join(localAppData(env), 'Ollama', 'ollama app.exe'),
        join(env['ProgramFiles'], 'Ollama', 'ollama app.exe'),
      ]);
    case 'darwin':
      return present(['/Applications/Ollama.app', join(home, 'Applications/Ollama.app')]);
    case 'linux':
      return [];
  }
}

const localAppData = (env: PathEnvironment['env']): string | undefined =>
  env['LOCALAPPDATA'] ?? join(env['USERPROFILE'], 'AppData', 'Local');

/** Nothing lies below a folder that is not known. */
function join(base: string | undefined, ...segments: string[]): string | undefined {
  if (!base) return undefined;
  return [base.replace(/[\\/]+$/, ''), ...segments].join(base.includes('\\') ? '\\' : '/');
}

const present = (paths: readonly (string | undefined)[]): string[] =>
  paths.filter((path) => path !== undefined);

const START_BY_HAND: Readonly<Record<OllamaPlatform, string>> = {
  win32: 'Start Ollama from the Start menu, then press "Check again".',
  darwin: 'Open Ollama from your Applications folder, then press "Check again".',
  linux: 'Start it with "sudo systemctl start ollama" or "ollama serve", then press "Check again".',
};

const ADDRESS_TAKEN = /bind|address already in use|only one usage/i;
const SHOWN_LINES = 4;

/** What to tell the user when the runtime is there but does not answer. */
export function describeStartFailure(
  platform: OllamaPlatform,
  baseUrl: string,
  stderr: string,
): string {
  if (ADDRESS_TAKEN.test(stderr)) {
    return `Something else is already using ${baseUrl}. Stop the other Ollama instance (or whatever is holding that port) and press "Check again".`;
  }
  const message = `Ollama was installed but did not start answering on ${baseUrl} in time. ${START_BY_HAND[platform]}`;
  const lines = stderr.split(/\r?\n/).filter((line) => line.trim());
  if (lines.length === 0) return message;
  return [message, '', 'Ollama reported:', ...lines.slice(-SHOWN_LINES)].join('\n');
}
