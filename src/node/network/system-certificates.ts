import tls from 'node:tls';
import { Worker } from 'node:worker_threads';

const READ_SYSTEM_CERTIFICATES =
  "require('node:worker_threads').parentPort.postMessage(require('node:tls').getCACertificates('system'))";

/**
 * Makes this process trust the root certificates of the system beside its own, such as those of a
 * company that inspects its traffic. Answers how many the system has, or 0 when nothing changed.
 */
export async function adoptSystemCertificates(): Promise<number> {
  try {
    const system = await readSystemCertificates();
    const trusted = new Map(tls.getCACertificates('default').map(byContent));
    const before = trusted.size;
    for (const certificate of system) {
      const [content] = byContent(certificate);
      if (!trusted.has(content)) trusted.set(content, certificate);
    }
    if (trusted.size === before) return 0;
    tls.setDefaultCACertificates([...trusted.values()]);
    return system.length;
  } catch {
    return 0;
  }
}

/** Stores break the lines of the same certificate in different places. */
function byContent(certificate: string): [content: string, certificate: string] {
  return [certificate.replace(/\s/g, ''), certificate];
}

/** Reading the store takes a tenth of a second or more, so a thread does it. */
function readSystemCertificates(): Promise<string[]> {
  const { promise, resolve, reject } = Promise.withResolvers<string[]>();
  const thread = new Worker(READ_SYSTEM_CERTIFICATES, { eval: true });
  thread.once('message', resolve).once('error', reject);
  thread.unref();
  return promise;
}
