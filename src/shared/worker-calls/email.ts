/** What Orvane reads in an e-mail. Its attachments stay in the mailbox. */
export interface ParsedEmail {
  /** The address of the sender, or empty. */
  readonly from: string;
  /** The sender as people see it, with name and address. */
  readonly fromText: string;
  /** Where the sender wants answers, or empty. Anybody can write anything there. */
  readonly replyTo: string;
  readonly subject: string;
  readonly text: string;
  /** The names of the files that came with it. */
  readonly attachments: readonly string[];
  /** ISO 8601. */
  readonly date: string;
  readonly messageId: string;
  /** The ids of the messages before this one, the oldest first, with blanks between them. */
  readonly references: string;
  /** Whether a program wrote it in answer to another message. */
  readonly isAutoReply: boolean;
}

/** E-mails come from anywhere and may be large: a thread reads them. */
export interface EmailCalls {
  readonly read: { readonly input: { readonly source: Uint8Array }; readonly result: ParsedEmail };
}
