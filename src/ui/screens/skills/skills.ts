/*
 * Root component of the skills screen, which mostly joins other parts together. It provides the
 * open skill, the actions and the list view itself, so one instance of the screen shares them with
 * its child components and they end with it. The constructor registers the unsaved edits and the
 * keyboard shortcuts, while the handlers at the end serve events from the template.
 */
import { Component, computed, inject, viewChild } from '@angular/core';

import { IconComponent } from '../../kit/icon/icon';
import { useScreenKeys } from '../../kit/keyboard/screen-keys';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { PageStateComponent } from '../../kit/page/page-state';
import { SelectComponent } from '../../kit/select/select';
import { SearchFieldComponent } from '../../kit/small/search-field';
import { ProviderStore } from '../../services/provider-store';
import { holdEdits } from '../../services/unsaved-edits';
import { SkillListComponent } from './list/skill-list';
import { SkillListView } from './list/skill-list-view';
import { OpenSkill } from './open/open-skill';
import { SkillDetailComponent } from './open/skill-detail';
import { SkillActions } from './skill-actions';

/** What people have taught their agents: each skill is a folder with instructions. */
@Component({
  selector: 'qx-skills',
  imports: [
    IconComponent,
    PageHeaderComponent,
    PageStateComponent,
    SearchFieldComponent,
    SelectComponent,
    SkillDetailComponent,
    SkillListComponent,
  ],
  providers: [OpenSkill, SkillActions, SkillListView],
  templateUrl: './skills.html',
  styleUrl: './skills.css',
})
export default class SkillsComponent {
  protected readonly view = inject(SkillListView);
  protected readonly actions = inject(SkillActions);
  private readonly searchField = viewChild(SearchFieldComponent);
  private readonly list = viewChild(SkillListComponent);

  constructor() {
    const open = inject(OpenSkill);
    // The phrase is computed, so it follows the open skill: it names the skill while there are
    // unsaved changes and is undefined otherwise.
    holdEdits({
      unsaved: computed(() => (open.dirty() ? `The skill “${open.skill()?.name}”` : undefined)),
    });
    useScreenKeys({
      'mod+f': () => this.searchField()?.focus(),
      'mod+n': () => void this.actions.create(),
    });
    const agents = inject(ProviderStore);
    // Whether a model can draft a skill.
    if (!agents.loaded()) agents.load().catch(() => undefined);
  }

  protected async includeClaude(box: HTMLInputElement): Promise<void> {
    // The browser has already flipped the box when this runs. If the view answers false, it is
    // flipped back to match the setting that still holds.
    if (!(await this.view.setIncludeClaude(box.checked))) box.checked = !box.checked;
  }

  protected focusList(event: Event): void {
    event.preventDefault();
    this.list()?.focus();
  }
}
