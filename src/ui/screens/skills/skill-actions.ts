/*
 * Carries out what the page and the menu of a skill offer: creating, importing, exporting,
 * copying, revealing and deleting. The store does the work, SkillListView says for which location,
 * and the outcome is told in toasts. `menuOf` and `run` belong together: the ids that the first
 * gives out are the ones that the second compares with. A skill that was created is opened, and
 * one that is deleted is closed if it was open.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject } from '@angular/core';

import type { SkillDetail, SkillSummary } from '#shared/skills/skill-summary';
import { counted } from '#shared/text/counted';

import { ConfirmService } from '../../kit/confirm/confirm';
import { openDialog } from '../../kit/dialog/open-dialog';
import { revealInFolderLabel } from '../../kit/keyboard/platform';
import type { ActionMenuItem } from '../../kit/menu/menu-entries';
import { AiAvailabilityService } from '../../services/ai-availability';
import { SkillStore } from '../../services/skill-store';
import { ToastService } from '../../services/toast';
import type { NewSkillData } from './create/skill-create-dialog';
import { SkillListView } from './list/skill-list-view';
import { OpenSkill } from './open/open-skill';
import { isEditable } from './skill-texts';

/** What can be done with skills, beside writing their texts. */
@Injectable()
export class SkillActions {
  private readonly store = inject(SkillStore);
  private readonly view = inject(SkillListView);
  private readonly open = inject(OpenSkill);
  private readonly dialog = inject(Dialog);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly availability = inject(AiAvailabilityService);

  async create(): Promise<void> {
    // Loaded at the first use, so the dialog does not weigh on opening the page.
    const { SkillCreateDialogComponent } = await import('./create/skill-create-dialog');
    // Read once before the dialog opens, so the skill is created and then opened in the same
    // place.
    const location = this.view.location();
    const data: NewSkillData = {
      project: this.view.project() ?? null,
      // A function, so the dialog gets the answer of the moment at which it asks.
      aiAvailable: () => this.availability.isConfigured(),
      create: (skill) => this.store.create({ ...skill, ...location }),
    };
    const created = await openDialog<SkillDetail>(this.dialog, SkillCreateDialogComponent, {
      data,
      ariaLabel: 'New skill',
      autoFocus: '.qx-input',
    });
    // The dialog was closed without a result.
    if (!created) return;
    this.toasts.success(
      `Skill /${created.name} created`,
      'Edit its instructions, then use it in the Vibe panel.',
    );
    // May still ask about unsaved edits to another skill. If the user keeps those, the new skill
    // exists but is not opened.
    await this.open.open(created.id, location);
  }

  async importSkills(kind: 'folder' | 'archive'): Promise<void> {
    const location = this.view.location();
    const scope = location.projectId ? 'project' : 'global';
    await this.toasts.orTell('Import failed', async () => {
      const result = await this.store.importSkills(scope, kind, location);
      // The user backed out, which needs no message.
      if (result.canceled) return;
      const { imported } = result;
      // One entry reads like "b (a skill with this name already exists)"; with nothing skipped the
      // text is empty, and the fallbacks below apply.
      const skipped = result.skipped.map(({ name, reason }) => `${name} (${reason})`).join(', ');
      if (imported.length === 0) {
        this.toasts.info('Nothing imported', skipped || 'No new skills were found.');
      } else {
        // The detail names what was skipped if there is anything, and otherwise what came in. With
        // "a" and "c" imported and "b" skipped, the title counts 2 and the detail speaks of "b".
        this.toasts.success(
          `Imported ${counted(imported.length, 'skill')}`,
          skipped ? `Skipped: ${skipped}` : imported.join(', '),
        );
      }
    });
  }

  menuOf(skill: SkillSummary): readonly ActionMenuItem[] {
    const places: readonly ActionMenuItem[] = [
      { id: 'reveal', label: revealInFolderLabel(), icon: 'folder-open' },
      { id: 'export', label: 'Export as .zip', icon: 'download' },
    ];
    // Editable skills can be deleted, read-only ones can be copied instead; no menu offers both.
    if (isEditable(skill)) {
      const remove = { id: 'delete', label: 'Delete…', icon: 'trash', danger: true } as const;
      return [...places, { ...remove, startsGroup: true }];
    }
    const copy = {
      id: 'copy-global',
      label: 'Copy to Orvane (all projects)',
      icon: 'copy',
    } as const;
    // A copy into the project makes sense only while a project is chosen.
    return this.view.location().projectId
      ? [...places, copy, { id: 'copy-project', label: 'Copy to this project', icon: 'copy' }]
      : [...places, copy];
  }

  /** Runs an entry of the menu of a skill. */
  async run(action: string, skill: SkillSummary): Promise<void> {
    // An error in any of the branches ends up in the toast. An id that matches none of them does
    // nothing.
    await this.toasts.orTell('Action failed', async () => {
      if (action === 'reveal') await this.store.reveal(skill.id, this.view.location());
      if (action === 'export') await this.export(skill);
      if (action === 'copy-global') await this.copy(skill, 'global');
      if (action === 'copy-project') await this.copy(skill, 'project');
      if (action === 'delete') await this.remove(skill);
    });
  }

  private async export({ id }: SkillSummary): Promise<void> {
    const { path } = await this.store.exportSkill(id, this.view.location());
    // Without a path nothing was reported as written, so nothing is told.
    if (path) this.toasts.success('Skill exported', path);
  }

  private async copy({ id }: SkillSummary, scope: 'global' | 'project'): Promise<void> {
    const { imported, skipped } = await this.store.copyTo(id, scope, this.view.location());
    if (imported.length > 0) {
      this.toasts.success('Copied — you can now edit it');
    } else {
      // One skill is copied at a time, so the first reason is shown; the fixed sentence steps in
      // if none came.
      const reason = skipped[0]?.reason ?? 'A skill with this name already exists.';
      this.toasts.info('Not copied', reason);
    }
  }

  private async remove({ id, name }: SkillSummary): Promise<void> {
    const isOpen = id === this.open.skill()?.id;
    // The warning appears only when this skill is the open one and is dirty; edits to another
    // skill are not touched.
    const edits = isOpen && this.open.dirty() ? ' Your unsaved edits to it are lost.' : '';
    const agreed = await this.confirmations.confirm({
      title: `Delete /${name}?`,
      message: `The skill folder is moved to the Trash, so it can be restored.${edits}`,
      confirmText: 'Delete',
      danger: true,
    });
    if (!agreed) return;
    // Goes before closing: if the removal fails, the error skips the rest and the editor keeps its
    // text.
    await this.store.remove(id, this.view.location());
    // Closes without a second question, since the user has just agreed to lose the edits.
    if (isOpen) this.open.close();
    this.toasts.success('Skill deleted');
  }
}
