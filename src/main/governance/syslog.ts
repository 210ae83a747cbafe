import { isIP } from 'node:net';
import { hostname } from 'node:os';
import tls from 'node:tls';

import { stripBrackets } from '#shared/network/ip-address';
import type { AuditEvent } from '#shared/audit-event';

import { cleanText } from './clean-text';

/** Facility local0, severity informational, version 1 of the format. */
const PRIORITY = '<134>1';

const MAX_MESSAGE_BYTES = 64 * 1024;
/** Replaces the end of a message that is too long. */
const TRUNCATION_MARK = '"truncated":true}';
const TRUNCATED_BYTES = MAX_MESSAGE_BYTES - 32;

const INACTIVITY_LIMIT_MS = 10_000;

/** An audit event as a syslog message (RFC 5424). */
export function toRfc5424(event: AuditEvent): string {
  const { id, timestamp, actor, action, oldValue, newValue, source } = event;
  const time = Number.isNaN(Date.parse(timestamp)) ? new Date().toISOString() : timestamp;
  const host = cleanText(hostname(), 255) || '-';
  const json = JSON.stringify({
    id,
    timestamp,
    actor: cleanText(actor),
    action: cleanText(action),
    oldValue,
    newValue,
    source: source && cleanText(source),
  });
  return truncated(`${PRIORITY} ${time} ${host} orvane - AUDIT - ${json}`);
}

function truncated(message: string): string {
  const bytes = Buffer.from(message);
  if (bytes.length <= MAX_MESSAGE_BYTES) return message;
  // A decoder that expects more leaves out the character that the cut went through.
  const start = new TextDecoder().decode(bytes.subarray(0, TRUNCATED_BYTES), { stream: true });
  return start + TRUNCATION_MARK;
}

/**
 * Sends messages over one TLS connection, each after its length in bytes (RFC 5425). Resolves once
 * the collector has closed the connection, which it does after it read everything.
 */
export function sendSyslogTls(
  host: string,
  port: number,
  messages: readonly string[],
): Promise<void> {
  const { promise, resolve, reject } = Promise.withResolvers<void>();
  const name = stripBrackets(host);
  const socket = tls.connect({
    host: name,
    port,
    // An IP address may not stand here; the certificate is checked against it all the same.
    servername: isIP(name) ? undefined : name,
  });
  socket.setTimeout(INACTIVITY_LIMIT_MS, () =>
    socket.destroy(new Error('Syslog TLS connection timed out.')),
  );
  socket.once('secureConnect', () => socket.end(messages.map(frame).join('')));
  socket.once('error', reject);
  socket.once('close', () => {
    if (socket.writableFinished) resolve();
    else reject(new Error('The syslog collector closed the connection before it had everything.'));
  });
  return promise;
}

const frame = (message: string) => `${Buffer.byteLength(message)} ${message}`;
