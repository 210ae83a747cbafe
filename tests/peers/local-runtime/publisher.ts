/*
 * Serves an install script, a bundled runtime and two model manifests over HTTPS on loopback,
 * under the names of the public hosts. A logging proxy leads connections for those hosts to this
 * server, and the returned environment points programs to the proxy and makes them accept the
 * certificate. So a program with these variables keeps using the real addresses. The server looks
 * files up in the same map that the test receives, and the proxy supplies the list of requests.
 */
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';

import { build } from 'esbuild';

import { certificate, certificateFile } from '../localhost-certificate';
import { startLoggingProxy } from '../logging-proxy';

export interface Publisher {
  /** Leads whoever has these variables to this publisher, whatever lies outside. */
  readonly environment: Readonly<Record<string, string>>;
  /** What it offers, by address without scheme. */
  readonly files: Map<string, string>;
  /** The hosts that were asked for. */
  readonly requests: readonly string[];
  stop(): void;
}

/**
 * A host needs an entry here as well as its files below, since the proxy is told only about these
 * names.
 */
const HOSTS = ['ollama.com', 'registry.ollama.ai'];

/** Offers the runtime of this folder as its real publisher offers the real one: over HTTPS. */
export async function startPublisher(): Promise<Publisher> {
  // The map is read anew for each request, so a test can add, change or remove a file while the
  // server runs.
  const files = new Map([
    ['ollama.com/install.sh', INSTALL_SCRIPT],
    ['ollama.com/download/ollama.mjs', await bundleRuntime()],
    ['registry.ollama.ai/v2/library/tiny/manifests/latest', manifest(5 * 1024 ** 3)],
    ['registry.ollama.ai/v2/library/huge/manifests/latest', manifest(5000 * 1024 ** 3)],
  ]);
  const server = createServer({ key: certificate, cert: certificate }, (request, response) => {
    // The host header and the path make up the key: a request to ollama.com for /install.sh finds
    // "ollama.com/install.sh". A query string would count as part of the path.
    const file = files.get(`${request.headers.host}${request.url}`);
    // An unknown address gets a 404 with an empty body.
    response.writeHead(file === undefined ? 404 : 200).end(file);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  // The proxy starts second because it needs the port chosen above. Both hosts, at port 443, lead
  // to that one port.
  const proxy = await startLoggingProxy(
    Object.fromEntries(HOSTS.map((host) => [`${host}:443`, port])),
  );
  // The proxy variable is set in both spellings because programs differ in which they read.
  // Node.js and curl each have their own variable for extra certificates, and Node.js reads its
  // one only at start, so these must be set before a process begins. Loopback addresses go past
  // the proxy.
  return {
    environment: {
      HTTPS_PROXY: proxy.url,
      https_proxy: proxy.url,
      NO_PROXY: 'localhost,127.0.0.1',
      NODE_EXTRA_CA_CERTS: certificateFile,
      CURL_CA_BUNDLE: certificateFile,
    },
    files,
    requests: proxy.requests,
    stop() {
      // The proxy goes first, so no new connection is led to a server that is closing.
      proxy.stop();
      server.close();
      server.closeAllConnections();
    },
  };
}

/**
 * Bundles the runtime with what it imports into one module, because the install script downloads a
 * single file. Nothing is written to disk: the text comes straight from memory.
 */
async function bundleRuntime(): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [join(import.meta.dirname, 'runtime.ts')],
    bundle: true,
    platform: 'node',
    format: 'esm',
    write: false,
  });
  return outputFiles[0]?.text ?? '';
}

/**
 * Only the first layer has a size, so the sizes add up to exactly the number given: 5 * 1024 ** 3
 * makes a model of 5 GiB, without any such data existing.
 */
const manifest = (size: number): string =>
  JSON.stringify({ schemaVersion: 2, layers: [{ size }, { size: 0 }] });

/** It installs for one user, so that trying it out changes nothing on the machine. */
const INSTALL_SCRIPT = `#!/bin/sh
# This script installs a stand-in for Ollama on Linux.
#
# It takes the place of the runtime for local models wherever that cannot be downloaded: it has the
# same commands and answers the same requests, but its models only repeat what they are told. Orvane
# is tried out with it, from the first download to the last chat, without anything from outside.
#
# The stand-in is a program for Node.js. It comes from the same address as this script, through the
# same proxy, and goes to the folder for programs of the user who runs the script. Nothing else on
# the machine changes, and no service is made: Orvane starts the program when it needs it.

set -eu

status() { echo ">>> $*" >&2; }
error() { echo "ERROR $*" >&2; exit 1; }

main() {
  programs="$HOME/.local/bin"
  mkdir -p "$programs"
  status "Downloading Ollama..."
  curl --fail --silent --show-error --location \\
    --output "$programs/ollama.mjs" https://ollama.com/download/ollama.mjs \\
    || error "The download did not succeed."
  status "Installing Ollama to $programs..."
  printf '#!/bin/sh\\nexec "%s" "%s" "$@"\\n' '${process.execPath}' "$programs/ollama.mjs" \\
    > "$programs/ollama"
  chmod +x "$programs/ollama"
  status "Install complete. Run \\"ollama serve\\" to start."
}

main
`;
