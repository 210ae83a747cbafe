// What every process offers, browser and Node alike, beyond the language itself. Where a platform's
// own types are loaded, they count instead of these.

interface RegExpConstructor {
  escape(text: string): string;
}

declare function structuredClone<T>(value: T): T;

interface URLSearchParams extends Iterable<[name: string, value: string]> {
  /**
   * Gives the first value when a name occurs more than once, and null when it is absent.
   */
  get(name: string): string | null;
}

declare const URLSearchParams: { new (text: string): URLSearchParams };

interface URL {
  /**
   * Writable like `password`, unlike the rest, because `withoutLogin` empties both before it reads
   * `href`.
   */
  username: string;
  password: string;
  readonly href: string;
  readonly origin: string;
  readonly protocol: string;
  readonly host: string;
  readonly hostname: string;
  readonly port: string;
  readonly pathname: string;
  readonly search: string;
  readonly searchParams: URLSearchParams;
  readonly hash: string;
}

declare const URL: {
  /**
   * Gives null for an unreadable address where the constructor would throw, so callers go on with
   * `?.`.
   */
  parse(address: string, base?: string): URL | null;
  canParse(address: string): boolean;
};

declare const TextEncoder: { new (): { encode(text: string): Uint8Array } };
declare const TextDecoder: {
  /**
   * With `ignoreBOM: true` a leading byte order mark stays in the decoded text; with false it is
   * dropped.
   */
  new (encoding: string, options: { ignoreBOM: boolean }): { decode(bytes: Uint8Array): string };
};

/**
 * Takes one character per byte and throws on any above U+00FF, so other text has to be encoded to
 * bytes first.
 */
declare function btoa(binary: string): string;
declare function atob(base64: string): string;

declare const crypto: { randomUUID(): string };
declare const performance: { now(): number };

declare function setTimeout(callback: () => void, milliseconds: number): number;
declare function clearTimeout(timer: number): void;

interface AbortSignal {
  readonly aborted: boolean;
}
