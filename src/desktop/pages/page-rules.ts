import { APP_ORIGIN, schemeAddress } from '#shared/page-address';

import type { PageRules, SchemeRequest } from '../desktop';
import { createEventSource } from '../system/event-source';
import type { PageRequest } from './loopback-server';
import { answerScreenFile } from './screen-files';

export interface Pages {
  readonly rules: PageRules;
  /** What pages may use, for the browser to know. */
  readonly devices: readonly 'microphone'[];
  answer(request: PageRequest): Promise<Response>;
  /** Whether a page may go to an address by itself. */
  mayNavigate(url: string): boolean;
  /** Hands on an address that a page wanted to open outside of its window. */
  reportExternalLink(url: string): void;
}

/** Holds what pages may load and open, and answers their requests from the folder of the screens. */
export function createPages(
  folder: string,
  onDevicesChange: (devices: readonly 'microphone'[]) => void,
): Pages {
  const schemes = new Map<string, (request: SchemeRequest) => Promise<Response>>();
  const externalLink = createEventSource<string>();
  let rewriteHeaders: (url: string, headers: Headers) => void = () => {};
  let mayNavigate: (url: string) => boolean = (url) => url.startsWith(`${APP_ORIGIN}/`);
  let devices: readonly 'microphone'[] = [];

  async function find(url: string, { path, headers, signal }: PageRequest): Promise<Response> {
    if (url.startsWith(`${APP_ORIGIN}/`)) return answerScreenFile(folder, path);
    const respond = schemes.get(url.slice(0, url.indexOf(':')));
    return respond?.({ url, headers, signal }) ?? new Response('Not found', { status: 404 });
  }

  return {
    rules: {
      origin: APP_ORIGIN,
      setResponseHeaders: (rewrite) => void (rewriteHeaders = rewrite),
      allow(allowed) {
        devices = allowed;
        onDevicesChange(devices);
      },
      setNavigationRule: (allowed) => void (mayNavigate = allowed),
      onExternalLink: externalLink.on,
      serveScheme(scheme, respond) {
        schemes.set(scheme, respond);
        return () => void schemes.delete(scheme);
      },
    },
    get devices() {
      return devices;
    },
    async answer(request) {
      const url =
        schemeAddress(request.host, request.path) ?? `http://${request.host}${request.path}`;
      const found = await find(url, request);
      const headers = new Headers(found.headers);
      rewriteHeaders(url, headers);
      return new Response(found.body, { status: found.status, headers });
    },
    mayNavigate: (url) => mayNavigate(url),
    reportExternalLink(url) {
      // No other program finds the application's own addresses.
      if (!url.startsWith(`${APP_ORIGIN}/`)) externalLink.emit(url);
    },
  };
}
