/*
 * Gathers the name, description and scope of a new skill in a dialog that closes with the skill
 * once it is made. A draft by the model fills in the same name and description, which can still be
 * changed, and adds a body that is kept privately until creation. The creating itself is left to a
 * function in the dialog data, so the opener decides how it is done. When drafting or creating
 * fails, the dialog stays open and shows the reason.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, DestroyRef, computed, inject, signal } from '@angular/core';

import {
  isValidSkillName,
  SKILL_NAME_MAX,
  splitFrontMatter,
  toSkillName,
} from '#shared/skills/skill-file';
import { SKILL_DESCRIPTION_MAX } from '#shared/skills/skill-manifest';
import type { SkillDetail, SkillScope } from '#shared/skills/skill-summary';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { failureText } from '../../../services/failure-text';
import { SkillStore } from '../../../services/skill-store';

export interface NewSkill {
  readonly scope: SkillScope;
  readonly name: string;
  readonly description: string;
  /** Without it, the skill begins with a text that shows what to write. */
  readonly body?: string;
}

export interface NewSkillData {
  /** The project that can have the skill for itself. */
  readonly project: { readonly name: string } | null;
  /** It may become so while the dialog is open: agents load, and are tested, behind it. */
  readonly aiAvailable: () => boolean;
  /**
   * Its result is what the dialog closes with; a rejection becomes the error text.
   */
  readonly create: (skill: NewSkill) => Promise<SkillDetail>;
}

/** Asks for a new skill, or has a model draft it. Stays until the skill is there, and closes with it. */
@Component({
  selector: 'qx-skill-create-dialog',
  imports: [IconButtonComponent, IconComponent],
  host: { class: 'qx-dialog' },
  templateUrl: './skill-create-dialog.html',
  styleUrl: './skill-create-dialog.css',
})
export class SkillCreateDialogComponent {
  protected readonly data = inject<NewSkillData>(DIALOG_DATA);
  protected readonly dialog = inject<DialogRef<SkillDetail>>(DialogRef);
  private readonly store = inject(SkillStore);
  /**
   * Aborted when the dialog is destroyed, so that a draft nobody waits for any more is told to
   * stop.
   */
  private readonly closed = new AbortController();
  /**
   * Stays undefined until a draft arrives, which is not the same as an empty body.
   */
  private readonly body = signal<string | undefined>(undefined);

  protected readonly longestName = SKILL_NAME_MAX;
  protected readonly longestDescription = SKILL_DESCRIPTION_MAX;
  protected readonly idea = signal('');
  protected readonly name = signal('');
  protected readonly description = signal('');
  /**
   * Reads data while the fields are being set up, so it must be declared after it. With a project
   * at hand, the skill starts out as that project's own.
   */
  protected readonly scope = signal<SkillScope>(this.data.project ? 'project' : 'global');
  protected readonly drafting = signal(false);
  protected readonly creating = signal(false);
  protected readonly error = signal('');

  protected readonly canDraft = computed(() => this.idea().trim() !== '' && !this.drafting());
  protected readonly nameValid = computed(() => isValidSkillName(this.name()));
  /**
   * A name made from what was typed; when nothing is left of it, 'code-review' serves as the
   * example.
   */
  protected readonly suggested = computed(() => toSkillName(this.name()) || 'code-review');
  protected readonly canCreate = computed(
    () => this.nameValid() && this.description().trim() !== '' && !this.creating(),
  );

  constructor() {
    inject(DestroyRef).onDestroy(() => this.closed.abort());
  }

  protected async draft(): Promise<void> {
    if (!this.canDraft()) return;
    this.drafting.set(true);
    this.error.set('');
    try {
      const skill = await this.store.draft({ prompt: this.idea() }, this.closed.signal);
      this.name.set(skill.name);
      this.description.set(skill.description);
      // Name and description have signals of their own, so only the text after the front matter is
      // kept. It replaces what an earlier draft left.
      this.body.set(splitFrontMatter(skill.content).body);
    } catch (error) {
      this.error.set(failureText(error, 'The AI could not draft this skill.'));
    } finally {
      this.drafting.set(false);
    }
  }

  protected async create(): Promise<void> {
    if (!this.canCreate()) return;
    const [body, description] = [this.body(), this.description().trim()];
    const skill = { scope: this.scope(), name: this.name(), description };
    this.creating.set(true);
    this.error.set('');
    try {
      // Without a draft the body is left out rather than sent as undefined. An empty drafted body
      // is still sent, as the test is for undefined alone.
      this.dialog.close(await this.data.create(body === undefined ? skill : { ...skill, body }));
    } catch (error) {
      this.error.set(`Skill not created: ${failureText(error, 'try again.')}`);
    } finally {
      this.creating.set(false);
    }
  }
}
