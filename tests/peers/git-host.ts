/*
 * Answers requests to open pull or merge requests over HTTPS and remembers what it accepted. Each
 * request is read in full, then judged in a fixed order: the path, the token, and whether the
 * branch has been put up before. The path alone decides which of the two APIs is spoken, and with
 * it the header, the field names and the form of the errors. The list of accepted bodies is shared
 * with the test and also supplies the numbers.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';

import { certificate } from './localhost-certificate';

export interface GitHost {
  /** Name and port, as they stand in the address of a remote. */
  readonly host: string;
  /** The bodies of the requests that were accepted. */
  readonly opened: object[];
  stop(): void;
}

interface Reply {
  readonly status: number;
  readonly body: object;
}

/**
 * The part of a git host's API that opens pull requests (of GitHub Enterprise) and merge requests (of
 * GitLab) over HTTPS on loopback. One token is valid, and each branch can be put up for review once.
 */
export async function startGitHost(token: string): Promise<GitHost> {
  const opened: object[] = [];
  const branches = new Set<string>();

  const answer = ({ url = '', headers }: IncomingMessage, body: Record<string, string>): Reply => {
    // Here the project is two path segments, such as team/app. The other API has it as one encoded
    // segment, team%2Fapp.
    const pulls = /^\/api\/v3\/repos\/([^/]+\/[^/]+)\/pulls$/.exec(url);
    const merges = /^\/api\/v4\/projects\/([^/]+)\/merge_requests$/.exec(url);
    // At most one pattern matches, and its first group is the project. If neither does, the empty
    // default leads to the 404.
    const [, project = ''] = pulls ?? merges ?? [];
    if (!project) return { status: 404, body: { message: 'Not Found' } };
    // The bare token of the second API gets the prefix that the first one sends itself, so one
    // comparison serves both.
    const given = pulls ? headers.authorization : `Bearer ${String(headers['private-token'])}`;
    if (given !== `Bearer ${token}`) {
      return { status: 401, body: { message: pulls ? 'Bad credentials' : '401 Unauthorized' } };
    }
    // The project is part of the key, so branches of the same name in two projects do not collide.
    const branch = `${project} ${(pulls ? body['head'] : body['source_branch']) ?? ''}`;
    if (branches.has(branch)) {
      return pulls ? refusedPull(body['head']) : refusedMerge(branches.size);
    }
    // Recorded only after all checks, so a refused request neither uses up a branch nor appears
    // among the accepted.
    branches.add(branch);
    opened.push(body);
    const path = decodeURIComponent(project);
    // Counted after the push, and over all projects together: the first accepted request gets 1.
    const number = opened.length;
    return pulls
      ? { status: 201, body: { number, html_url: `https://git.example/${path}/pull/${number}` } }
      : { status: 201, body: { iid: number, web_url: `https://git.example/${path}/-/${number}` } };
  };

  const server = createServer({ key: certificate, cert: certificate }, (request, response) => {
    void respond(request, response, answer);
  });
  // Port 0 lets the system choose a free one, which is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  return {
    host: `127.0.0.1:${port}`,
    opened,
    stop() {
      server.close();
      // Closing only stops new connections. Those that clients keep open would otherwise hold the
      // server up.
      server.closeAllConnections();
    },
  };
}

/**
 * The reason stands in the list of errors, not in the main message, so a client has to look there
 * to show it.
 */
const refusedPull = (head = ''): Reply => ({
  status: 422,
  body: {
    message: 'Validation Failed',
    errors: [{ message: `A pull request already exists for ${head}.` }, { code: 'invalid' }],
  },
});

/**
 * The message is a list here, unlike the plain string in the other errors.
 */
const refusedMerge = (number: number): Reply => ({
  status: 409,
  body: { message: [`Another open merge request already exists: !${number}`] },
});

async function respond(
  request: IncomingMessage,
  response: ServerResponse,
  answer: (request: IncomingMessage, body: Record<string, string>) => Reply,
): Promise<void> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  // An empty body is read as an empty object, so such a request still gets a proper status.
  const { status, body } = answer(request, JSON.parse(Buffer.concat(chunks).toString() || '{}'));
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
}
