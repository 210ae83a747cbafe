import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';

/** The way to a server: a program on this machine, or an address. */
export interface Link {
  readonly transport: Transport;
  /** Why a connection failed, in words that help the user. */
  explain(error: unknown): string;
  /** Returns when nothing of it is left. */
  end(): Promise<void>;
}
