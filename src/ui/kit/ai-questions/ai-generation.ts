import { computed, signal } from '@angular/core';

import type { ClarifyQuestion } from '#shared/workflow/drafting/clarify-questions';

import { aiFailureText } from './ai-failure-text';
import type { AiRequest } from './ai-request';

/** The user's answers, by the ids of the questions. */
export type ClarifyAnswers = Readonly<Record<string, string>>;

export interface AiGenerateRequest extends AiRequest {
  /** By the questions themselves. */
  readonly answers?: ClarifyAnswers;
  /** The same for every attempt of one dialog. */
  readonly operationId: string;
  readonly location?: string;
}

export interface AiProgress {
  readonly operationId: string;
  readonly message: string;
  readonly percent?: number;
}

/** Who asks the model, and what to say when it gave nothing. The signal fires when the user leaves. */
export interface AiGenerationWork<Result> {
  readonly emptyResultError: string;
  clarify(
    request: AiRequest,
    signal: AbortSignal,
  ): Promise<{ readonly questions: readonly ClarifyQuestion[] }>;
  generate(request: AiGenerateRequest, signal: AbortSignal): Promise<Result | null | undefined>;
  /** Answers the function that ends the listening. */
  onProgress?(listener: (progress: AiProgress) => void): () => void;
  /** Without it, what has begun cannot be left before it ends. */
  cancel?(operationId: string): Promise<unknown>;
}

/** What the user wants made. */
export interface AiOrder {
  /** Describing what a text names takes a moment. */
  readonly request: Promise<AiRequest>;
  readonly location?: string;
  readonly skipQuestions: boolean;
}

/**
 * The way from a description to what the AI makes of it: the model asks what it must know, the user
 * answers, the model works. Each step resolves with the result, or with nothing when the user has to
 * act first: then `error` or `questions` says how. What is no longer wanted is dropped.
 */
export class AiGeneration<Result> {
  private readonly state = {
    busy: signal<'' | 'clarify' | 'generate'>(''),
    error: signal(''),
    questions: signal<readonly ClarifyQuestion[]>([]),
    progress: signal<Pick<AiProgress, 'message' | 'percent'>>({ message: '' }),
  };
  readonly busy = this.state.busy.asReadonly();
  readonly error = this.state.error.asReadonly();
  /** None while the request is being written. */
  readonly questions = this.state.questions.asReadonly();
  readonly progress = this.state.progress.asReadonly();
  readonly answers = signal<ClarifyAnswers>({});
  /** The work cannot be left now. */
  readonly held = computed(() => this.busy() !== '' && !this.work.cancel);

  /** What the questions are about, so that the answers go with the very same text. */
  private order: (AiRequest & { readonly location?: string }) | undefined;
  private operationId: string | undefined;
  private readonly left = new AbortController();

  constructor(private readonly work: AiGenerationWork<Result>) {}

  refuse(error: string): void {
    this.state.error.set(error);
  }

  start({ request, location, skipQuestions }: AiOrder): Promise<Result | undefined> {
    return this.attempt(skipQuestions ? 'generate' : 'clarify', async () => {
      const asked = await request;
      this.order = { ...asked, ...(location && { location }) };
      if (skipQuestions) return this.make();
      const { questions } = await this.work.clarify(asked, this.left.signal);
      if (questions.length === 0) return this.make();
      this.answers.set({});
      this.state.questions.set(questions);
      return undefined;
    });
  }

  async answer(): Promise<Result | undefined> {
    const answers = this.answers();
    const missing = this.questions()
      .filter(({ id, required }) => required && !answers[id]?.trim())
      .map(({ label }) => label);
    if (missing.length === 0) {
      const answered = byQuestion(this.questions(), answers);
      return this.attempt('generate', () => this.make(answered));
    }
    // A label that is a question ends the sentence itself.
    this.refuse(`Please provide: ${missing.join(', ')}.`.replace(/\?\.$/, '?'));
    return undefined;
  }

  /** Back to the description. */
  back(): void {
    this.state.questions.set([]);
    this.state.error.set('');
  }

  /** Ends what runs, as far as it can be ended. Never fails. */
  async leave(): Promise<void> {
    // Who asks twice does not want to wait for the end.
    if (this.isLeft) return;
    this.left.abort();
    if (!this.busy() || !this.operationId || !this.work.cancel) return;
    this.state.progress.set({ message: 'Cancelling…' });
    await this.work.cancel(this.operationId).catch(() => undefined);
  }

  private get isLeft(): boolean {
    return this.left.signal.aborted;
  }

  private async attempt(
    busy: 'clarify' | 'generate',
    run: () => Promise<Result | undefined>,
  ): Promise<Result | undefined> {
    if (this.busy()) return undefined;
    this.state.busy.set(busy);
    this.state.error.set('');
    this.state.progress.set({ message: '' });
    try {
      return await run();
    } catch (failure) {
      this.refuse(aiFailureText(failure, 'Generation failed. Please try again.'));
      return undefined;
    } finally {
      if (!this.isLeft) this.state.busy.set('');
    }
  }

  private async make(answers?: ClarifyAnswers): Promise<Result | undefined> {
    if (!this.order || this.isLeft) return undefined;
    const operationId = (this.operationId ??= newOperationId());
    const stopListening = this.work.onProgress?.((progress) => {
      if (progress.operationId === operationId && !this.isLeft) this.state.progress.set(progress);
    });
    try {
      const request = { ...this.order, ...(answers && { answers }), operationId };
      const result = await this.work.generate(request, this.left.signal);
      if (this.isLeft) return undefined;
      if (result) return result;
      this.refuse(this.work.emptyResultError);
      return undefined;
    } finally {
      stopListening?.();
    }
  }
}

/** A model reads the answers beside what was asked; the id of a question tells it nothing. */
function byQuestion(
  questions: readonly ClarifyQuestion[],
  answers: ClarifyAnswers,
): ClarifyAnswers {
  const entries = questions.map(({ id, label }, index) => {
    const isNew = questions.findIndex((other) => other.label === label) === index;
    return [isNew ? label : `${label} (${index + 1})`, answers[id] ?? ''];
  });
  return Object.fromEntries(entries);
}

function newOperationId(): string {
  const random = () => Math.random().toString(36).slice(2, 10).padEnd(8, '0');
  return crypto.randomUUID?.() ?? `gen-${Date.now().toString(36)}-${random()}`;
}
