import { randomUUID } from 'node:crypto';

import { APP_DOMAIN } from '#shared/page-address';

const HOST = `host.${APP_DOMAIN}`;

/** Where documents that the host itself wrote are shown, apart from the application's pages. */
export const HOST_ORIGIN = `http://${HOST}`;

export interface HostDocuments {
  /** Makes a document available, under a content policy, until it is removed. */
  add(html: string, policy: string): { readonly address: string; remove(): void };
  /** The document that a request asks for; undefined when it asks for something else. */
  find(host: string, path: string): Response | undefined;
}

export function createHostDocuments(): HostDocuments {
  const documents = new Map<string, { html: string; policy: string }>();
  return {
    add(html, policy) {
      const path = `/${randomUUID()}`;
      documents.set(path, { html, policy });
      return { address: HOST_ORIGIN + path, remove: () => void documents.delete(path) };
    },
    find(host, path) {
      const document = host === HOST ? documents.get(path) : undefined;
      return (
        document &&
        new Response(document.html, {
          headers: {
            'Content-Type': 'text/html; charset=utf-8',
            'Content-Security-Policy': document.policy,
            'Cache-Control': 'no-store',
            'X-Content-Type-Options': 'nosniff',
          },
        })
      );
    },
  };
}
