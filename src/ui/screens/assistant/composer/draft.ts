import { Service, signal } from '@angular/core';

import type { ApprovalMode } from '../../../kit/agent/approval-modes';
import { PromptFiles } from '../../../kit/composer/attachments/prompt-files';

/** The next message, and who is to answer it. It outlives the page, and goes along to other chats. */
@Service()
export class Draft {
  readonly text = signal('');
  readonly files = new PromptFiles();
  /** Null stands for "Auto", here and for the model. */
  readonly providerId = signal<string | null>(null);
  readonly model = signal<string | null>(null);
  /** The model that would answer now, "Auto" resolved. */
  readonly effectiveModel = signal<string | null>(null);
  /** Null leaves it to the agent's own policy. */
  readonly approvalMode = signal<ApprovalMode | null>(null);

  clear(): void {
    this.text.set('');
    this.files.list.set([]);
  }
}
