import type { MentionKind } from '#shared/records/mention';
import type { Type } from '@angular/core';

import type { AgentPurpose } from '#shared/records/provider';

import type { ProviderPreference } from '../composer/agent-choice';
import type { AiGenerationWork } from './ai-generation';
import type { AiReviewConfig } from './ai-review';

/** All that one use of the generate dialog has of its own. Texts are shown as they stand. */
export interface AiGenerateConfig<Result> extends AiGenerationWork<Result> {
  readonly purpose: AgentPurpose;
  readonly title: string;
  readonly promptSubtitle: string;
  readonly questionsSubtitle: string;
  readonly questionsIntro: string;
  /** What is made, as in "Generate workflow". */
  readonly noun: string;
  /** While it is made. Follows from the noun when left out, as do the hints. */
  readonly headline?: string;
  /** What comes next, with and without questions. */
  readonly hints?: { readonly asking: string; readonly quick?: string };
  readonly placeholder: string;
  /** What "@" offers; all kinds when left out. */
  readonly mentionKinds?: readonly MentionKind[];
  readonly examples: readonly string[];
  readonly emptyPromptError: string;
  /** Where the window keeps whether to skip the questions. Dialogs may share it. */
  readonly skipClarifyKey: string;
  /** Lets the user look at the result before it is kept. Without, the dialog closes with it at once. */
  readonly review?: AiReviewConfig<Result>;
  /** The folder in which the result will lie. */
  readonly location?: {
    readonly label: string;
    readonly hint?: string;
    initial(): Promise<string>;
    /** Lets the user choose another one. */
    browse(current: string): Promise<string | null | undefined>;
  };
  /** What else the user chooses beside the description. */
  readonly choices?: {
    readonly view: Type<unknown>;
    readonly inputs: Readonly<Record<string, unknown>>;
    /** What has to be chosen first, or an empty text. */
    readonly obstacle: () => string;
  };
  /** The agents that do this work best, and what to say when there is none of them. */
  readonly providerPreference?: ProviderPreference;
  readonly preferenceNotice?: { readonly headline: string; readonly detail: string };
}
