import { connect, type Socket } from 'node:net';
import { addAbortSignal } from 'node:stream';

import { toError } from '#shared/errors';

import { requestTunnelInfo, type TunnelInfo } from './tunnel-handshake';
import { connectRemoteSocket } from './tunnel-sockets';

const REPLACEMENT_DELAY_MS = 1000;

/** The local end of a tunnel. */
export interface TunnelTarget {
  readonly port: number;
  /** Whether the port is ours at this moment: another program may have taken it. */
  readonly isOurs: () => boolean;
}

export interface TunnelOptions {
  /** The tunnel service. */
  readonly origin: string;
  readonly subdomain?: string | undefined;
  readonly proxy: string | null;
  readonly target: TunnelTarget;
  /** Hears of every connection that fails. The tunnel replaces it by itself. */
  readonly onError: (error: Error) => void;
  /** Ends the tunnel with all that belongs to it, at any moment. */
  readonly signal: AbortSignal;
}

/**
 * Opens a tunnel and returns its public address. The service sends each request from outside down one
 * of the connections that are kept open to it.
 */
export async function openTunnel(options: TunnelOptions): Promise<string> {
  const info = await requestTunnelInfo(options.origin, options.subdomain, options.signal);
  const first = await connectSlot(info, options);
  keep(first, info, options);
  for (let slot = 1; slot < info.maxConnections; slot++) void openSlot(info, options);
  return info.url;
}

const connectSlot = (
  { remoteHost, remotePort }: TunnelInfo,
  { proxy, signal }: TunnelOptions,
): Promise<Socket> => connectRemoteSocket(remoteHost, remotePort, proxy, signal);

async function openSlot(info: TunnelInfo, options: TunnelOptions): Promise<void> {
  try {
    keep(await connectSlot(info, options), info, options);
  } catch (error) {
    if (options.signal.aborted) return;
    options.onError(toError(error));
    replace(info, options);
  }
}

/** Waits for a request on the connection, and opens another one when it has ended. */
function keep(remote: Socket, info: TunnelInfo, options: TunnelOptions): void {
  const { signal, onError } = options;
  if (signal.aborted) return void remote.destroy();
  if (remote.destroyed) return replace(info, options);
  remote.setKeepAlive(true);
  remote.on('error', (error) => signal.aborted || onError(error));
  remote.on('close', () => replace(info, options));
  if (info.greeting) remote.write(info.greeting);
  remote.once('data', (chunk: Buffer) => forward(remote, chunk, options));
  remote.resume();
}

function replace(info: TunnelInfo, options: TunnelOptions): void {
  const { signal } = options;
  if (signal.aborted) return;
  const open = () => {
    signal.removeEventListener('abort', cancel);
    void openSlot(info, options);
  };
  const timer = setTimeout(open, REPLACEMENT_DELAY_MS).unref();
  const cancel = () => clearTimeout(timer);
  signal.addEventListener('abort', cancel, { once: true });
}

function forward(remote: Socket, chunk: Buffer, { target, signal, onError }: TunnelOptions): void {
  remote.pause();
  if (!target.isOurs()) return void remote.destroy();
  const local = addAbortSignal(signal, connect({ host: '127.0.0.1', port: target.port }));
  remote.once('close', () => local.destroy());
  local.once('close', () => remote.destroySoon());
  local.on('error', (error) => {
    if (!signal.aborted) onError(error);
    remote.destroy();
  });
  local.once('connect', () => {
    local.write(chunk);
    remote.pipe(local).pipe(remote);
  });
}
