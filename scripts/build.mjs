// Builds what is stale: the window program with Angular, everything else with esbuild.
//   node scripts/build.mjs             both
//   node scripts/build.mjs programs    what tests of workers and threads need, in seconds
import { spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));

/** Each output with the folders and files that it is made from. */
const targets = [
  {
    name: 'windows',
    output: 'dist/ui',
    sources: ['src/ui', 'src/shared', 'angular.json', 'package-lock.json'],
    build: buildWindows,
  },
  {
    name: 'programs',
    output: 'dist/app',
    sources: [
      'src/main',
      'src/desktop',
      'src/node',
      'src/bridge',
      'src/workers',
      'src/shared',
      'src/ui/splash',
      'scripts',
      'package-lock.json',
    ],
    build: buildPrograms,
  },
];

async function buildWindows() {
  const ng = join(root, 'node_modules/@angular/cli/bin/ng.js');
  await run(process.execPath, [ng, 'build', '--progress=false']);
}

/** What a start needs is bundled. All other packages load from node_modules on first use. */
function packagesOnDemand() {
  const { dependencies } = JSON.parse(readFileSync(join(root, 'package.json'), 'utf8'));
  return Object.keys(dependencies).filter((name) => !['zod', 'ws'].includes(name));
}

/**
 * Takes Node's own modules as they are. An import statement asks for each of their members at once,
 * and some of these load large parts of Node that no start needs.
 */
const nodeModules = {
  name: 'node-modules',
  setup(build) {
    build.onResolve({ filter: /^node:/ }, ({ path }) => ({ path, namespace: 'node' }));
    build.onLoad({ filter: /.*/, namespace: 'node' }, ({ path }) => ({
      contents: `module.exports = process.getBuiltinModule('${path}')`,
    }));
  },
};

async function buildPrograms() {
  const { build, stop } = await import('esbuild');
  const output = join(root, 'dist/app');
  rmSync(output, { recursive: true, force: true });
  const node = {
    absWorkingDir: root,
    bundle: true,
    format: 'esm',
    platform: 'node',
    target: 'node24',
    splitting: true,
    outdir: output,
    sourcemap: 'linked',
    external: packagesOnDemand(),
    plugins: [nodeModules],
    banner: {
      js: "import { createRequire as requireFrom } from 'node:module'; const require = requireFrom(import.meta.url);",
    },
    logLevel: 'warning',
  };
  const workers = existsSync(join(root, 'src/workers'))
    ? readdirSync(join(root, 'src/workers'), { withFileTypes: true })
        .filter(
          (entry) =>
            entry.isDirectory() && existsSync(join(root, 'src/workers', entry.name, 'entry.ts')),
        )
        .map((entry) => ({
          in: `src/workers/${entry.name}/entry.ts`,
          out: `workers/${entry.name}`,
        }))
    : [];
  await Promise.all([
    build({
      ...node,
      entryPoints: [
        { in: 'src/main/main.ts', out: 'main' },
        { in: 'src/desktop/x11/dressing-thread.ts', out: 'dressing-thread' },
        ...workers,
      ],
    }),
    buildSplash(join(output, 'splash.html')),
    // The scripts of pages: the bridge of every window, and the dialogs that the host draws.
    build({
      absWorkingDir: root,
      bundle: true,
      minify: true,
      format: 'iife',
      platform: 'browser',
      target: 'chrome120',
      entryPoints: [
        { in: 'src/bridge/bridge.ts', out: 'bridge' },
        { in: 'src/desktop/dialogs/page/dialog-page.ts', out: 'dialog-page' },
        { in: 'src/desktop/dialogs/page/dialog-page.css', out: 'dialog-page' },
      ],
      outdir: output,
      logLevel: 'warning',
    }),
  ]);
  // Its process would stay as long as the application that is started next.
  await stop();
}

/** One file with all that the page needs: it is on the screen before anything else can be asked for. */
async function buildSplash(output) {
  const { transform } = await import('esbuild');
  const read = (path) => readFileSync(join(root, 'src/ui', path), 'utf8');
  const [styles, script] = await Promise.all([
    transform(read('splash/splash.css'), { loader: 'css', minify: true }),
    transform(read('splash/splash.js'), { minifyWhitespace: true }),
  ]);
  const icon = Buffer.from(read('assets/orvane.svg')).toString('base64');
  const page = read('splash/index.html')
    .replace('<link rel="stylesheet" href="splash.css" />', () => `<style>${styles.code}</style>`)
    .replace('<script src="splash.js"></script>', () => `<script>${script.code}</script>`)
    .replace('/assets/orvane.svg', () => `data:image/svg+xml;base64,${icon}`);
  mkdirSync(dirname(output), { recursive: true });
  writeFileSync(output, page);
}

const recordFile = join(root, 'dist/.built.json');
const readRecord = () =>
  existsSync(recordFile) ? JSON.parse(readFileSync(recordFile, 'utf8')) : {};

/** Every target whose sources changed since it was last built. */
export function staleTargets() {
  const built = readRecord();
  return targets
    .map((target) => ({ ...target, fingerprint: fingerprintOf(target.sources) }))
    .filter(
      ({ output, name, fingerprint }) =>
        built[name] !== fingerprint || !existsSync(join(root, output)),
    );
}

/** Builds them, or one of them. */
export async function buildStale(only) {
  const stale = staleTargets().filter(({ name }) => !only || name === only);
  if (stale.length === 0) return;
  console.log(`Building ${stale.map(({ name }) => name).join(' and ')} …`);
  await Promise.all(stale.map((target) => target.build()));
  const built = readRecord();
  for (const { name, fingerprint } of stale) built[name] = fingerprint;
  mkdirSync(join(root, 'dist'), { recursive: true });
  writeFileSync(recordFile, JSON.stringify(built));
}

/** Names, sizes and times of all files below the given paths, tests left out. */
function fingerprintOf(paths) {
  const hash = createHash('sha256');
  const visit = (path) => {
    const full = join(root, path);
    const stats = statSync(full, { throwIfNoEntry: false });
    if (!stats) return;
    if (stats.isDirectory()) {
      for (const name of readdirSync(full).sort()) visit(`${path}/${name}`);
    } else if (!path.endsWith('.test.ts')) {
      hash.update(`${path} ${stats.size} ${stats.mtimeMs}\n`);
    }
  };
  paths.forEach(visit);
  return hash.digest('hex');
}

function run(command, args) {
  return new Promise((resolve, reject) => {
    const child = spawn(command, args, { cwd: root, stdio: ['ignore', 'pipe', 'pipe'] });
    let output = '';
    child.stdout.on('data', (chunk) => (output += chunk));
    child.stderr.on('data', (chunk) => (output += chunk));
    child.on('error', reject);
    child.on('close', (code) =>
      code === 0
        ? resolve()
        : reject(new Error(`${output}\n${args.join(' ')} ended with code ${code}.`)),
    );
  });
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildStale(process.argv[2]);
