/** One thing that somebody did and may have to account for later. */
export interface AuditEvent {
  readonly id: string;
  /** ISO 8601, UTC, with milliseconds. */
  readonly timestamp: string;
  /** A person's e-mail address, or "system". */
  readonly actor: string;
  /** What was done, in title case: "Task Created". */
  readonly action: string;
  /** The state before and after, as text. */
  readonly oldValue: string | null;
  readonly newValue: string | null;
  /** The area that recorded it, such as "worker-fleet". */
  readonly source: string | null;
}
