import { spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import tls from 'node:tls';

import { vi } from 'vitest';

import { certificate, certificateFile } from '../../../tests/peers/localhost-certificate';

/** Receives syslog over TLS on this machine. */
export interface SyslogCollector {
  readonly port: number;
  /** Everything received so far, in order. */
  readonly messages: () => readonly string[];
  readonly stop: () => void;
}

/** Checks the frames of each connection and takes the messages out of them. */
export async function startFrameReader(): Promise<SyslogCollector> {
  const messages: string[] = [];
  const server = tls.createServer({ cert: certificate, key: certificate }, (socket) => {
    const chunks: Buffer[] = [];
    socket.on('data', (chunk) => chunks.push(chunk));
    // A chunk can stop in the middle of a frame, so nothing is parsed until the client ends its
    // side. Until then its messages do not show up.
    socket.on('end', () => messages.push(...readFrames(Buffer.concat(chunks))));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as AddressInfo;
  return { port, messages: () => messages, stop: () => server.close() };
}

function readFrames(bytes: Buffer): string[] {
  if (bytes.length === 0) return [];
  const space = bytes.indexOf(' ');
  // For "5 hello" the space is at 1, so the frame ends at 1 + 1 + 5 = 7 and the message is bytes 2
  // to 6.
  const end = space + 1 + Number(bytes.subarray(0, space));
  // Written as a negation so that NaN, from a prefix that is no number, also ends up here.
  if (!(end <= bytes.length)) return [`no frame: ${bytes.toString()}`];
  return [bytes.subarray(space + 1, end).toString(), ...readFrames(bytes.subarray(end))];
}

const RSYSLOG = '/usr/sbin/rsyslogd';

/** The daemon that most Linux servers run, where it is installed with its GnuTLS module. */
export const hasRsyslog = existsSync(RSYSLOG);

export async function startRsyslog(): Promise<SyslogCollector> {
  const folder = mkdtempSync(join(tmpdir(), 'orvane-rsyslog-'));
  const file = (name: string) => join(folder, name);
  writeFileSync(
    file('rsyslog.conf'),
    `global(
       workDirectory="${folder}"
       maxMessageSize="128k"
       defaultNetstreamDriver="gtls"
       defaultNetstreamDriverCAFile="${certificateFile}"
       defaultNetstreamDriverCertFile="${certificateFile}"
       defaultNetstreamDriverKeyFile="${certificateFile}"
     )
     module(load="imtcp" streamDriver.mode="1" streamDriver.authMode="anon")
     input(type="imtcp" address="127.0.0.1" port="0" listenPortFileName="${file('port')}")
     template(name="message" type="string" string="%rawmsg%\\n")
     action(type="omfile" file="${file('messages')}" template="message")`,
  );
  // With -n the daemon stays in the foreground, so this child process is the one to kill and to
  // wait for.
  const daemon = spawn(RSYSLOG, ['-n', '-f', file('rsyslog.conf'), '-i', file('pid')], {
    stdio: 'inherit',
  });
  const read = (name: string) => (existsSync(file(name)) ? readFileSync(file(name), 'utf8') : '');
  // The daemon writes the port it was given to a file. Before that the text is empty, which
  // becomes 0 and keeps the wait going.
  const port = await vi.waitUntil(() => Number(read('port')));
  return {
    port,
    messages: () => read('messages').split('\n').filter(Boolean),
    stop() {
      // The folder goes only after the exit, as the daemon uses it until then.
      daemon.once('exit', () => rmSync(folder, { recursive: true }));
      daemon.kill();
    },
  };
}
