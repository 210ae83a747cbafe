/** As many as a trigger may have. */
export const MOST_REFERENCE_FILES = 20;
/** No mailbox is read more often. */
export const LEAST_POLL_SECONDS = 30;

/** A file of this computer that every run of a trigger gets. */
export interface EmailReferenceFile {
  /** The parameter of the run that says where the file lies. */
  readonly variableName: string;
  readonly path: string;
}

/** A mailbox whose new messages start tasks. */
export interface EmailTrigger {
  readonly id: string;
  readonly name: string;
  readonly workflowId: string;
  readonly enabled: boolean;
  readonly provider: EmailTriggerProvider;
  readonly host: string;
  readonly port: number;
  /** Whether the connection is encrypted from its first byte. */
  readonly secure: boolean;
  readonly username: string;
  readonly hasPassword: boolean;
  readonly folder: string;
  /** Words with commas between them, of which one has to fit. None means that all senders do. */
  readonly filterFrom: string;
  readonly filterSubject: string;
  /** The first and the last day, as "YYYY-MM-DD", on which messages start tasks. */
  readonly dateFrom: string | null;
  readonly dateTo: string | null;
  /** Older form of the reference files: paths separated by line breaks or commas. */
  readonly attachmentPath: string | null;
  readonly referenceFiles: readonly EmailReferenceFile[];
  readonly pollSeconds: number;
  readonly lastTriggeredAt: string | null;
  /**
   * Why the last look into the mailbox failed, or a message in it started nothing. Null once a look,
   * or a later message, went well.
   */
  readonly lastError: string | null;
  readonly createdAt: string;
  readonly updatedAt: string;
}

export interface EmailTriggerTest {
  readonly ok: boolean;
  /** A sentence for the user. */
  readonly message: string;
}

export const EMAIL_TRIGGER_PROVIDERS = ['gmail', 'outlook', 'zoho', 'imap'] as const;
export type EmailTriggerProvider = (typeof EMAIL_TRIGGER_PROVIDERS)[number];
