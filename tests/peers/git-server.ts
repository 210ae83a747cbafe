import { execFileSync, spawn } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { devNull, tmpdir } from 'node:os';
import { join } from 'node:path';

export interface GitServer {
  /** The address of a repository that holds one commit with a "README.md" on the branch "main". */
  readonly repository: string;
  /** The same repository on disk, where its hooks lie. */
  readonly folder: string;
  /** Method and path of each request, in order. */
  readonly requests: string[];
  /** Where the server sends whoever asks for a path that begins like this, login or not. */
  readonly redirects: Map<string, string>;
  stop(): void;
}

const IDENTITY = ['-c', 'user.name=Server', '-c', 'user.email=server@example.org'];

/**
 * A git host on loopback that asks for a password. Git itself answers behind it. `onRequest` runs
 * before each answer, while the client waits.
 */
export async function startGitServer(
  login: { username: string; token: string },
  onRequest: () => void = () => {},
): Promise<GitServer> {
  const root = mkdtempSync(join(tmpdir(), 'orvane-git-server-'));
  createRepository(root);
  const requests: string[] = [];
  const redirects = new Map<string, string>();
  const expected = Buffer.from(`${login.username}:${login.token}`).toString('base64');

  const server = createServer((request, response) => {
    requests.push(`${request.method} ${request.url}`);
    onRequest();
    for (const [from, to] of redirects) {
      if (!request.url?.startsWith(from)) continue;
      request.resume();
      response.writeHead(301, { location: to + request.url.slice(from.length) }).end();
      return;
    }
    const [scheme, credentials] = request.headers.authorization?.split(' ') ?? [];
    if (scheme?.toLowerCase() === 'basic' && credentials === expected) {
      runBackend(root, login.username, request, response);
    } else {
      request.resume();
      response.writeHead(401, { 'www-authenticate': 'Basic realm="git"' }).end();
    }
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  return {
    repository: `http://127.0.0.1:${port}/project.git`,
    folder: join(root, 'project.git'),
    requests,
    redirects,
    stop() {
      server.close();
      server.closeAllConnections();
      rmSync(root, { recursive: true, force: true });
    },
  };
}

function createRepository(root: string): void {
  const work = join(root, 'work');
  const env = { ...process.env, GIT_CONFIG_GLOBAL: devNull };
  const git = (...args: string[]) => execFileSync('git', args, { stdio: 'ignore', env });
  git('init', '--initial-branch=main', work);
  writeFileSync(join(work, 'README.md'), 'Served by git\n');
  git('-C', work, 'add', 'README.md');
  git('-C', work, ...IDENTITY, 'commit', '--message=First commit');
  git('clone', '--bare', work, join(root, 'project.git'));
}

/** Hands a request to "git http-backend", which speaks CGI. */
function runBackend(
  root: string,
  user: string,
  request: IncomingMessage,
  response: ServerResponse,
): void {
  const { pathname, search } = new URL(request.url ?? '/', 'http://localhost');
  const backend = spawn('git', ['http-backend'], {
    stdio: ['pipe', 'pipe', 'inherit'],
    env: {
      PATH: process.env['PATH'],
      GIT_PROJECT_ROOT: root,
      GIT_HTTP_EXPORT_ALL: '1',
      REQUEST_METHOD: request.method,
      PATH_INFO: pathname,
      QUERY_STRING: search.slice(1),
      REMOTE_USER: user,
      REMOTE_ADDR: '127.0.0.1',
      CONTENT_TYPE: request.headers['content-type'],
      HTTP_CONTENT_ENCODING: request.headers['content-encoding'],
      GIT_PROTOCOL: String(request.headers['git-protocol'] ?? ''),
    },
  });
  request.pipe(backend.stdin);
  const chunks: Buffer[] = [];
  backend.stdout.on('data', (chunk: Buffer) => chunks.push(chunk));
  backend.once('close', () => {
    const output = Buffer.concat(chunks);
    const end = output.indexOf('\r\n\r\n');
    for (const line of output.subarray(0, end).toString().split('\r\n')) {
      const [name = '', value = ''] = line.split(': ');
      if (name === 'Status') response.statusCode = Number.parseInt(value, 10);
      else response.setHeader(name, value);
    }
    response.end(output.subarray(end + 4));
  });
}
