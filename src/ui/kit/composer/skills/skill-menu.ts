import {
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
} from '@angular/core';

import type { SkillSummary } from '#shared/skills/skill-summary';

import { failureText } from '../../../services/failure-text';
import { SKILL_SOURCE_LABELS, SkillStore } from '../../../services/skill-store';
import { rankSkills, slashQuery } from './skill-ranking';

let instances = 0;

/**
 * The skills that a prompt can call with a slash. The focus stays in the field, which hands its keys
 * to `useKey` first.
 */
@Component({
  selector: 'qx-skill-menu',
  host: {
    '[class.qx-popover]': 'isOpen()',
    // Pressing an entry leaves the focus in the field.
    '(mousedown)': '$event.preventDefault()',
  },
  template: `
    @if (isOpen()) {
      @if (skills().length > 0) {
        <div role="listbox" aria-label="Skills" [id]="listId">
          @for (skill of skills(); track skill.id) {
            <button
              type="button"
              class="qx-popover-item"
              role="option"
              tabindex="-1"
              [id]="listId + '-' + $index"
              [class.is-active]="$index === index()"
              [attr.aria-selected]="$index === index()"
              (pointermove)="index.set($index)"
              (click)="choose.emit(skill)"
            >
              <span class="name">/{{ skill.name }}</span>
              @if (skill.argumentHint) {
                <span class="hint">{{ skill.argumentHint }}</span>
              }
              <span class="source">{{ sources[skill.source] }}</span>
              <span class="description">{{ skill.description }}</span>
            </button>
          }
        </div>
      } @else {
        <p role="status">{{ note() }}</p>
      }
    }
  `,
  styleUrl: './skill-menu.css',
})
export class SkillMenuComponent {
  private readonly store = inject(SkillStore);

  /** The task whose project may have skills of its own. */
  readonly taskId = input<string>();
  readonly draft = input.required<string>();
  readonly choose = output<SkillSummary>();

  protected readonly sources = SKILL_SOURCE_LABELS;
  protected readonly listId = `qx-skill-menu-${++instances}`;
  private readonly known = signal<readonly SkillSummary[]>([]);
  private readonly problem = signal('');
  /** The text at which the user sent the menu away. */
  private readonly dismissedFor = signal<string | null>(null);

  private readonly query = computed(() => slashQuery(this.draft()));
  protected readonly isOpen = computed(
    () => this.query() !== null && this.dismissedFor() !== this.draft(),
  );
  protected readonly skills = computed(() => rankSkills(this.known(), this.query() ?? ''));
  protected readonly index = linkedSignal({ source: this.query, computation: () => 0 });
  protected readonly note = computed(
    () => this.problem() || (this.query() ? 'No skill of this name.' : 'There are no skills yet.'),
  );

  /** For the field: the row that the keys have reached. */
  readonly activeId = computed(() =>
    this.isOpen() && this.skills().length > 0 ? `${this.listId}-${this.index()}` : null,
  );

  constructor() {
    // They are read when somebody wants them, and again after each change.
    let loadedFor = '';
    effect(() => {
      const state = `${this.taskId()} ${this.store.revision()}`;
      if (!this.isOpen() || state === loadedFor) return;
      loadedFor = state;
      void this.load();
    });
  }

  /** Answers whether the menu used the key, which then has no other effect. */
  useKey(event: KeyboardEvent): boolean {
    if (!this.isOpen() || event.isComposing) return false;
    const { key, shiftKey } = event;
    const skills = this.skills();
    if (key === 'Escape') this.dismissedFor.set(this.draft());
    else if (skills.length === 0) return false;
    else if (key === 'ArrowDown' || key === 'ArrowUp') {
      const step = key === 'ArrowDown' ? 1 : -1;
      this.index.update((index) => (index + step + skills.length) % skills.length);
    } else if (key === 'Tab' || (key === 'Enter' && !shiftKey)) {
      const skill = skills[this.index()] ?? skills.at(-1);
      if (skill) this.choose.emit(skill);
    } else return false;
    event.preventDefault();
    return true;
  }

  private async load(): Promise<void> {
    try {
      this.known.set(await this.store.list({ taskId: this.taskId() }));
      this.problem.set('');
    } catch (error) {
      this.problem.set(failureText(error, 'The skills could not be read.'));
    }
  }
}
