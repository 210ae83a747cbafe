import { Injectable } from '@angular/core';
import type { EditorState, StateEffect } from '@codemirror/state';

/** How the user has left a text: with its cursors and its history of changes, and what was in view. */
export interface LeftText {
  readonly state: EditorState;
  readonly scroll: StateEffect<unknown>;
}

/** Where it is provided, the user finds each file again as it was left. */
@Injectable()
export class EditorMemory {
  private readonly texts = new Map<string, LeftText>();

  keep(path: string, text: LeftText): void {
    this.texts.set(path, text);
  }

  recall(path: string): LeftText | undefined {
    return this.texts.get(path);
  }

  forget(path: string): void {
    this.texts.delete(path);
  }
}
