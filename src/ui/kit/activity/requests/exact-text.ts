import { Component, computed, input } from '@angular/core';

/** Everything that takes no space, changes the order of what is around it, or looks like a blank. */
const HIDDEN = String.raw`(?![ \n])[\p{C}\p{Z}\p{Default_Ignorable_Code_Point}\u2800]`;
/** Enough to push what follows out of sight. */
const GAP = String.raw` {24,}|(?: *\n){4,} *`;
const MARKED_RE = new RegExp(`(${HIDDEN}|${GAP})`, 'u');

/** Its letters run from right to left, and nothing stands between them that they could reorder. */
const WORD_RE =
  /((?:(?=[\p{scx=Arabic}\p{scx=Hebrew}\p{scx=Syriac}\p{scx=Thaana}])[\p{L}\p{M}])+)/u;

interface Part {
  readonly text: string;
  readonly isWord?: boolean;
  /** Says what stands there, in place of the text. */
  readonly mark?: string;
}

/** Splits a text into what can be read as it stands, and what needs a mark. */
export const exactParts = (text: string): readonly Part[] =>
  text
    .split(MARKED_RE)
    .flatMap((part, index): Part[] =>
      index % 2 === 1
        ? [{ text: part, mark: markOf(part) }]
        : part.split(WORD_RE).map((text, at) => ({ text, isWord: at % 2 === 1 })),
    )
    .filter((part) => part.text !== '');

function markOf(text: string): string {
  const lines = text.split('\n').length - 1;
  if (lines > 0) return `${lines} line breaks`;
  if (text.startsWith(' ')) return `${text.length} blanks`;
  if (text === '\t') return 'tab';
  return `U+${(text.codePointAt(0) ?? 0).toString(16).toUpperCase().padStart(4, '0')}`;
}

/** Shows a text that somebody may have written to look like another one. */
@Component({
  selector: 'qx-exact-text',
  template: `
    @for (part of parts(); track $index) {
      @if (part.mark) {
        <mark
          title="A sign that cannot be seen, or that hides or reorders the text around it"
          [textContent]="part.mark"
        ></mark>
      } @else if (part.isWord) {
        <bdi [textContent]="part.text"></bdi>
      } @else {
        <span [textContent]="part.text"></span>
      }
    }
  `,
  styles: `
    /* Words that run from right to left would reorder what stands between them. */
    :host {
      direction: ltr;
      unicode-bidi: bidi-override;
    }

    mark {
      margin-inline: 1px;
      padding: 0 var(--qx-space-1);
      border-radius: 4px;
      background: var(--qx-danger-soft);
      color: var(--qx-danger);
      font-size: var(--qx-type-small);
      white-space: nowrap;
    }
  `,
})
export class ExactTextComponent {
  readonly text = input.required<string>();
  protected readonly parts = computed(() => exactParts(this.text()));
}
