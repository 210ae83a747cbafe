/*
 * Adds, renames, moves, folds and removes sections for the editor. What is stored changes through
 * `OpenDashboard.edit`, so each such call can be undone, while folding lives only in a signal
 * here. Removing may first ask the user.
 */
import { Injectable, inject, signal } from '@angular/core';

import { counted } from '#shared/text/counted';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { moveSection, removeSection } from './layout-edits';
import { OpenDashboard } from './open-dashboard';

/** What can be done with the sections of the open dashboard. */
@Injectable()
export class SectionEdits {
  private readonly open = inject(OpenDashboard);
  private readonly confirmations = inject(ConfirmService);
  /** Folding makes room on the page, and changes nothing that is stored. */
  private readonly collapsed = signal<ReadonlySet<string>>(new Set());

  isCollapsed(id: string): boolean {
    return this.collapsed().has(id);
  }

  toggleCollapse(id: string): void {
    // A copy, because a signal tells its readers only about a new object. `delete` answers false
    // where the id was absent, and then it is added.
    const others = new Set(this.collapsed());
    if (!others.delete(id)) others.add(id);
    this.collapsed.set(others);
  }

  /** Answers its id. */
  add(): string {
    const id = `sec-${Date.now()}`;
    this.open.edit(({ sections }) => {
      // The order equals the index, so after three sections comes order 3 with the title "Section
      // 4".
      const order = sections.length;
      const title = `Section ${order + 1}`;
      sections.push({ id, title, description: '', collapsed: false, order });
    });
    return id;
  }

  rename(id: string, title: string): void {
    this.open.edit(({ sections }) => {
      const section = sections.find((each) => each.id === id);
      if (section) section.title = title;
    });
  }

  move(id: string, step: 1 | -1): void {
    this.open.edit((draft) => moveSection(draft, id, step));
  }

  async remove(id: string): Promise<void> {
    // Counts the widgets the section shows. An empty or unknown one gives 0 and skips the
    // question.
    const count = this.open.sections().find((each) => each.id === id)?.widgets.length ?? 0;
    const agreed =
      count === 0 ||
      (await this.confirmations.confirm({
        title: 'Delete section?',
        message: `This section contains ${counted(count, 'widget')}, which will be deleted with it.`,
        confirmText: 'Delete section',
        danger: true,
      }));
    if (agreed) this.open.edit((draft) => removeSection(draft, id));
  }
}
