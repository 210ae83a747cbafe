/*
 * Edits a list of short instructions that belongs to the parent and is bound both ways through
 * `rules`. Text is collected in `newRule` and joins the list on Enter, on the Add button, or when
 * the dialog calls `addRule` before it closes. The list is replaced with a new array on each
 * change, which is how the parent's signal notices it.
 */
import { Component, model, signal } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';

/**
 * Used by `isFull` and by the hint in the template, so that the number shown and the limit agree.
 */
const MOST_RULES = 50;

/** The rules that every agent of a project follows. */
@Component({
  selector: 'qx-project-rules',
  imports: [IconButtonComponent, IconComponent],
  host: { class: 'qx-field' },
  template: `
    <label class="qx-label" for="project-rule">Project rules <small>optional</small></label>
    <p class="qx-hint">
      Instructions every build and every Vibe request in this project must follow.
    </p>
    @if (rules().length > 0) {
      <ul>
        @for (rule of rules(); track rule) {
          <li>
            <span>{{ rule }}</span>
            <button
              qxIconButton="cancel"
              small
              title="Remove"
              [label]="'Remove rule: ' + rule"
              (click)="remove(rule, field)"
            ></button>
          </li>
        }
      </ul>
    }
    <div class="entry">
      <input
        #field
        id="project-rule"
        class="qx-input"
        autocomplete="off"
        maxlength="500"
        placeholder="e.g. Use TypeScript, and no library for dates"
        [disabled]="isFull()"
        [value]="newRule()"
        (input)="newRule.set(field.value)"
        (keydown.enter)="$event.preventDefault(); addRule()"
      />
      <button type="button" class="qx-button" [disabled]="!newRule().trim()" (click)="addRule()">
        <qx-icon name="plus" [size]="14" />Add
      </button>
    </div>
    @if (isFull()) {
      <p class="qx-hint">A project can have ${MOST_RULES} rules.</p>
    }
  `,
  styles: `
    small {
      color: var(--qx-text-muted);
      font-weight: 400;
    }

    ul {
      display: grid;
      gap: var(--qx-space-1);
    }

    li {
      display: flex;
      gap: var(--qx-space-2);
      align-items: start;
      justify-content: space-between;
      padding: var(--qx-space-1) var(--qx-space-1) var(--qx-space-1) var(--qx-space-3);
      border-radius: var(--qx-radius);
      background: var(--qx-surface-2);
    }

    li span {
      min-width: 0;
      padding-block: 0.2rem;
      overflow-wrap: anywhere;
    }

    .entry {
      display: flex;
      gap: var(--qx-space-2);
    }
  `,
})
export class ProjectRulesComponent {
  readonly rules = model.required<readonly string[]>();

  /**
   * What stands in the field and is not in the list yet.
   */
  protected readonly newRule = signal('');

  /** Takes what stands in the field. A rule that is there already stays as it is. */
  addRule(): void {
    // Trimmed before the comparison, so " Use tabs " and "Use tabs" are one rule. A blank field
    // adds nothing, which lets the dialog call this without looking first.
    const rule = this.newRule().trim();
    if (!rule) return;
    // Rules have to differ from one another: the template tracks rows by their text, and `remove`
    // finds a rule by its text.
    if (!this.rules().includes(rule)) this.rules.update((rules) => [...rules, rule]);
    // Emptied for a duplicate too, since the rule is in the list either way.
    this.newRule.set('');
  }

  protected remove(rule: string, next: HTMLElement): void {
    this.rules.update((rules) => rules.filter((each) => each !== rule));
    // The pressed button disappears with its row, so the focus is handed to the given element
    // instead of being lost.
    next.focus();
  }

  /**
   * With 50 rules the field is disabled and the hint appears; with 49 it can be used again.
   */
  protected isFull(): boolean {
    return this.rules().length >= MOST_RULES;
  }
}
