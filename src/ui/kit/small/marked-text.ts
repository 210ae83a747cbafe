import { Component, computed, input } from '@angular/core';

/** A text in which the matches of a search stand out. */
@Component({
  selector: 'qx-marked-text',
  template: `@for (part of parts(); track $index) {
    @if ($index % 2 === 1) {
      <mark>{{ part }}</mark>
    } @else {
      <span>{{ part }}</span>
    }
  }`,
  styles: `
    mark {
      border-radius: 2px;
      background: color-mix(in srgb, var(--qx-primary) 35%, transparent);
      color: inherit;
    }
  `,
})
export class MarkedTextComponent {
  readonly text = input.required<string>();
  readonly term = input('');

  protected readonly parts = computed(() => splitAtMatches(this.text(), this.term()));
}

/** Texts outside and inside of the matches in turn, beginning outside. */
export function splitAtMatches(text: string, term: string): string[] {
  const wanted = term.trim().toLowerCase();
  const lower = text.toLowerCase();
  // Few letters change their length with their case. Positions would not fit then.
  if (!wanted || lower.length !== text.length) return [text];
  const parts: string[] = [];
  let from = 0;
  for (let at = lower.indexOf(wanted); at !== -1; at = lower.indexOf(wanted, from)) {
    parts.push(text.slice(from, at), text.slice(at, at + wanted.length));
    from = at + wanted.length;
  }
  return [...parts, text.slice(from)];
}
