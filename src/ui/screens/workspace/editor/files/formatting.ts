import { InjectionToken, inject, signal } from '@angular/core';

import { failureText } from '../../../../services/failure-text';
import type { OpenFileRecord } from './open-file';

/** How long a message stays, in milliseconds. */
const MESSAGE_TIME = 6000;

export interface FormatMessage {
  readonly path: string;
  readonly text: string;
  readonly kind: 'warning' | 'error';
}

/** Gives a text in its usual form, or nothing where it can't. */
export type Formatter = (file: OpenFileRecord) => Promise<string | undefined>;

/** None is built in. */
export const FORMATTER = new InjectionToken<Formatter>('formatter', {
  factory: () => async () => undefined,
});

/** Brings texts into their usual form. Create it while a component is constructed. */
export class Formatting {
  private readonly format = inject(FORMATTER);
  private readonly path = signal<string | null>(null);
  private readonly message = signal<FormatMessage | null>(null);
  private messageEnd: ReturnType<typeof setTimeout> | undefined;

  readonly formattingPath = this.path.asReadonly();
  readonly formatMessage = this.message.asReadonly();

  /** The text in its usual form, or nothing. The user learns why only after having asked for it. */
  async tryFormat(file: OpenFileRecord, reason: 'manual' | 'save'): Promise<string | undefined> {
    const say = (text: string, kind: FormatMessage['kind']) => {
      if (reason === 'manual') this.show({ path: file.path, text, kind });
    };
    this.path.set(file.path);
    try {
      const text = await this.format(file);
      if (text === undefined) {
        say('No native formatter is available for this file type.', 'warning');
      }
      return text;
    } catch (error) {
      say(failureText(error, 'Formatting failed.'), 'error');
      return undefined;
    } finally {
      this.path.set(null);
    }
  }

  private show(message: FormatMessage): void {
    clearTimeout(this.messageEnd);
    this.message.set(message);
    this.messageEnd = setTimeout(() => this.message.set(null), MESSAGE_TIME);
  }
}
