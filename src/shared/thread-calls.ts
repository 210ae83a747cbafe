/** What a thread can be asked for: each call by its name, with what it takes and gives. */
export type ThreadCalls<Calls> = {
  readonly [Name in keyof Calls]: { readonly input: unknown; readonly result: unknown };
};

export interface ThreadRequest {
  readonly id: number;
  readonly name: string;
  readonly input: unknown;
}

/** An error in plain data, with the fields that tell a failure of the system from one of our own. */
export interface ThreadFailure {
  readonly message: string;
  readonly name?: string;
  readonly code?: string;
  readonly errno?: number;
  readonly syscall?: string;
}

export type ThreadReply =
  | { readonly id: number; readonly result: unknown; readonly failure?: undefined }
  | { readonly id: number; readonly failure: ThreadFailure };
