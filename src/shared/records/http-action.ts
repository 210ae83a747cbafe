/** The request that a field of a form sends. */
export interface HttpActionRequest {
  readonly url: string;
  readonly method: 'GET' | 'POST' | 'PUT' | 'DELETE';
  readonly headers?: Readonly<Record<string, string>> | undefined;
  /** Each takes the place of a parameter of its name in the address. */
  readonly params?: Readonly<Record<string, string>> | undefined;
  readonly body?: string | undefined;
  /** The app whose catalog asks. */
  readonly catalogOf?: string | undefined;
}

/** The code of the failure when the user has to allow the address first. */
export const ADDRESS_NOT_ALLOWED = 'APP_ADDRESS_NOT_ALLOWED';

export interface HttpActionResult {
  readonly ok: true;
  readonly status: number;
  readonly statusText: string;
  /** By their names in lower case. */
  readonly headers: Readonly<Record<string, string>>;
  readonly body: string;
  /** Null when the body is no JSON. */
  readonly json: unknown;
}
