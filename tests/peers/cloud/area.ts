import type { IncomingHttpHeaders } from 'node:http';

/** One part of the cloud service, in a file of its own. What tests look at stands beside its routes. */
export interface Area {
  readonly routes: Routes;
}

/** By method and path, as in "GET /api/v1/things/:id". */
export type Routes = Readonly<Record<string, Handler>>;

export type Handler = (request: CloudRequest) => Reply | Promise<Reply>;

export interface CloudRequest {
  readonly method: string;
  readonly url: URL;
  readonly headers: IncomingHttpHeaders;
  /** What stands in place of the names in the route's path. */
  readonly params: Readonly<Record<string, string>>;
  readonly bytes: Buffer;
  /** The JSON object of the body, empty when it has none. */
  // oxlint-disable-next-line typescript/no-explicit-any -- a stand-in takes what it is sent
  readonly body: Readonly<Record<string, any>>;
}

/** Nothing at all is a broken line. */
export type Reply = HttpReply | 'break';

export interface HttpReply {
  readonly status?: number;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string | Uint8Array;
}

/** JSON as it is. */
export const json = (value: unknown, status = 200): HttpReply => ({
  status,
  headers: { 'content-type': 'application/json' },
  body: JSON.stringify(value),
});

/** `data` in the envelope of most answers. */
export const data = (value: unknown = null): HttpReply =>
  json({ success: true, message: 'OK', data: value });

/** What a handler throws to say no. */
export class Refusal extends Error {
  readonly status: number;
  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}
