/*
 * Shows the open skill with a line about it, its files and a Markdown editor for the file that was
 * chosen. The state lives in OpenSkill; what is derived here are labels, the kind of the file and
 * a path that tells editors apart. Text flows back into the editor through an effect on the stored
 * text, and only when no edits would be lost.
 */
import { Component, computed, effect, inject, untracked, viewChild } from '@angular/core';

import { SKILL_FILE } from '#shared/skills/skill-file';
import { isUsable } from '#shared/skills/skill-summary';

import { IconComponent } from '../../../kit/icon/icon';
import { MarkdownEditorComponent } from '../../../kit/markdown-editor/markdown-editor';
import { ActionMenuComponent } from '../../../kit/menu/action-menu';
import { PageStateComponent } from '../../../kit/page/page-state';
import { CopyButtonComponent } from '../../../kit/small/copy-button';
import { SKILL_SOURCE_LABELS } from '../../../services/skill-store';
import { SkillActions } from '../skill-actions';
import { isEditable } from '../skill-texts';
import { OpenSkill } from './open-skill';
import { SkillFilesComponent } from './skill-files';

/** The skill that was chosen: what it is, its files, and the text of one of them. */
@Component({
  selector: 'qx-skill-detail',
  imports: [
    ActionMenuComponent,
    CopyButtonComponent,
    IconComponent,
    MarkdownEditorComponent,
    PageStateComponent,
    SkillFilesComponent,
  ],
  host: { role: 'region', 'aria-label': 'Skill' },
  templateUrl: './skill-detail.html',
  styleUrl: './skill-detail.css',
})
export class SkillDetailComponent {
  protected readonly open = inject(OpenSkill);
  protected readonly actions = inject(SkillActions);
  private readonly editor = viewChild(MarkdownEditorComponent);

  protected readonly isEditable = isEditable;
  protected readonly isUsable = isUsable;
  protected readonly about = computed(() => {
    const skill = this.open.skill();
    if (!skill) return '';
    const { source, modelInvocable, model } = skill;
    const use = modelInvocable ? 'The agent uses it when a task matches' : 'Only started by you';
    // A skill that the model may not start and that names model "m" reads "<source> · Only started
    // by you · prefers m"; without a model the last part is left out.
    return `${SKILL_SOURCE_LABELS[source]} · ${use}${model ? ` · prefers ${model}` : ''}`;
  });
  protected readonly isMarkdown = computed(() => /\.(?:md|markdown)$/i.test(this.open.file()));
  /** Each file has an editor of its own, so that an undo never brings the text of another. */
  protected readonly path = computed(
    () => `${this.open.skill()?.dir ?? ''}/${this.open.file() || SKILL_FILE}`,
  );
  /**
   * Saving is asked first, because the text still counts as dirty until the write is through.
   */
  protected readonly saveLabel = computed(() => {
    if (this.open.saving()) return 'Saving…';
    return this.open.dirty() ? 'Save' : 'Saved';
  });

  constructor() {
    effect(() => {
      // Read outside `untracked`, so this runs when the stored text changes and not on each key.
      // If somebody typed on during a save, the text is dirty again and the editor keeps it.
      const stored = this.open.stored();
      untracked(() => {
        if (!this.open.dirty()) this.editor()?.showText(stored);
      });
    });
  }
}
