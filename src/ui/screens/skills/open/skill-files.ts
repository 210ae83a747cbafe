/*
 * Lists the files of the open skill as buttons and lets the user add or delete one where the skill
 * is editable. Choosing, adding and deleting are left to OpenSkill, which asks about unsaved text
 * first where needed. The only state here is `newName`: null shows the add button, any string
 * shows the input in its place. Focus moves between the two after the render that swaps them.
 */
import {
  Component,
  type ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  signal,
  viewChild,
} from '@angular/core';

import { SKILL_FILE } from '#shared/skills/skill-file';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { OpenSkill } from './open-skill';

/** The files of the skill, to choose the one in the editor, and a place to add one. */
@Component({
  selector: 'qx-skill-files',
  imports: [IconButtonComponent, IconComponent],
  template: `
    <ul aria-label="Files of this skill">
      @for (file of files(); track file) {
        <li>
          <button
            type="button"
            class="qx-button qx-button-ghost qx-button-small"
            [attr.aria-pressed]="file === open.file()"
            (click)="open.openFile(file)"
          >
            {{ file }}
          </button>
          @if (open.editable() && file !== manifest) {
            <button
              qxIconButton="cancel"
              small
              [size]="12"
              [label]="'Delete ' + file"
              (click)="open.deleteFile(file)"
            ></button>
          }
        </li>
      }
      @if (open.editable()) {
        <li>
          @if (newName() === null) {
            <button
              #add
              type="button"
              class="qx-button qx-button-ghost qx-button-small"
              (click)="begin()"
            >
              <qx-icon name="plus" [size]="13" />Add file
            </button>
          } @else {
            <input
              #field
              class="qx-input qx-mono"
              placeholder="references/guide.md"
              aria-label="New file name"
              autocomplete="off"
              spellcheck="false"
              maxlength="512"
              [value]="newName()"
              (input)="newName.set(field.value)"
              (keydown)="onKey($event, field.value)"
              (blur)="field.value.trim() || newName.set(null)"
            />
          }
        </li>
      }
    </ul>
  `,
  styles: `
    /* A skill may bring hundreds. */
    ul {
      display: flex;
      flex-wrap: wrap;
      gap: var(--qx-space-1);
      max-height: 5.5rem;
      /* Room for the mark of the focus. */
      margin: -3px;
      padding: 3px;
      overflow: auto;
    }

    li {
      display: flex;
      align-items: center;
      min-width: 0;
    }

    li > .qx-button {
      min-width: 0;
      overflow-wrap: anywhere;
    }

    /* It belongs to the file before it. */
    li > .qx-icon-button {
      margin-inline-start: -0.25rem;
    }

    input {
      width: 14rem;
      min-height: var(--qx-control-small);
      padding-block: 0;
      font-size: var(--qx-type-small);
    }
  `,
})
export class SkillFilesComponent {
  protected readonly open = inject(OpenSkill);
  private readonly injector = inject(Injector);
  /**
   * This and the add button stand in opposite branches of the template, so at most one of the two
   * queries finds an element.
   */
  private readonly field = viewChild<ElementRef<HTMLElement>>('field');
  private readonly addButton = viewChild<ElementRef<HTMLElement>>('add');

  protected readonly manifest = SKILL_FILE;
  /** Null while nobody adds a file. */
  protected readonly newName = signal<string | null>(null);
  /**
   * SKILL.md comes first, and stands there even while no skill is open.
   */
  protected readonly files = computed(() => [SKILL_FILE, ...(this.open.skill()?.files ?? [])]);

  protected begin(): void {
    // An empty string is not null, so this is what brings up the input. It exists only after the
    // next render, hence the delayed focus.
    this.newName.set('');
    this.afterRender(() => this.field()?.nativeElement.focus());
  }

  protected onKey(event: KeyboardEvent, name: string): void {
    // While an input method is composing, Enter accepts a suggestion and must not end the name.
    if (event.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
    // Keeps handlers further up from also acting on the key, such as one that closes something on
    // Escape.
    event.stopPropagation();
    // Escape hands on an empty name, which `addFile` turns down, so both keys share one way out.
    this.finish(event.key === 'Enter' ? name : '');
  }

  private finish(name: string): void {
    // Must come before the focus is asked for: only with null does the render bring back the
    // button that takes it.
    this.newName.set(null);
    this.afterRender(() => this.addButton()?.nativeElement.focus());
    void this.open.addFile(name);
  }

  private afterRender(act: () => void): void {
    // Called from event handlers, where there is no injection context, so the injector has to be
    // passed along.
    afterNextRender(act, { injector: this.injector });
  }
}
