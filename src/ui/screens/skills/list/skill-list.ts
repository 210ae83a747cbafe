/*
 * Draws the visible skills as a virtual list with a context menu. The rows come from SkillListView
 * and the open skill from OpenSkill; `active` marks the row whose menu is built. Turning a skill
 * on or off goes through the view, while the other menu entries are handed to SkillActions. After
 * a render, the row of the open skill is scrolled into sight.
 */
import {
  Component,
  afterRenderEffect,
  computed,
  inject,
  linkedSignal,
  untracked,
  viewChild,
} from '@angular/core';

import { type SkillSummary, errorsOf } from '#shared/skills/skill-summary';

import { ListRowsDirective } from '../../../kit/list/list-rows';
import { VirtualListComponent } from '../../../kit/list/virtual-list';
import { ContextMenuComponent } from '../../../kit/menu/context-menu';
import type { ActionMenuItem } from '../../../kit/menu/menu-entries';
import { SKILL_SOURCE_LABELS } from '../../../services/skill-store';
import { OpenSkill } from '../open/open-skill';
import { SkillActions } from '../skill-actions';
import { SkillListView } from './skill-list-view';

/**
 * Measured in root font sizes: with a root of 16px a row is 3.75 × 16 = 60 pixels high.
 */
const ROW_HEIGHT = 3.75;

@Component({
  selector: 'qx-skill-list',
  imports: [ContextMenuComponent, ListRowsDirective, VirtualListComponent],
  templateUrl: './skill-list.html',
  styleUrl: './skill-list.css',
})
export class SkillListComponent {
  protected readonly view = inject(SkillListView);
  protected readonly open = inject(OpenSkill);
  private readonly actions = inject(SkillActions);
  private readonly list = viewChild.required<VirtualListComponent<SkillSummary>>('list');

  protected readonly sources = SKILL_SOURCE_LABELS;
  protected readonly errorsOf = errorsOf;
  /** The theme writes its font size there. */
  protected readonly rowHeight =
    ROW_HEIGHT * Number.parseFloat(document.documentElement.style.fontSize || '16');
  protected readonly identify = ({ id }: SkillSummary) => id;
  /**
   * Can be set on its own, but falls back to the open skill whenever that signal gets another
   * value, even a fresh object with the same id.
   */
  protected readonly active = linkedSignal(() => this.open.skill()?.id);
  private readonly activeSkill = computed(() =>
    this.view.visible().find(({ id }) => id === this.active()),
  );
  protected readonly menuItems = computed((): readonly ActionMenuItem[] => {
    const skill = this.activeSkill();
    if (!skill) return [];
    const isOn = skill.enabled;
    const turn = { id: 'turn', label: isOn ? 'Disable' : 'Enable', icon: 'power' } as const;
    return [turn, ...this.actions.menuOf(skill)];
  });

  /**
   * Gives only the id, so a reloaded list with the same open skill does not scroll again. It is
   * undefined while a filter hides the row.
   */
  private readonly openRow = computed(() => {
    const id = this.open.skill()?.id;
    return this.view.visible().some((skill) => skill.id === id) ? id : undefined;
  });

  constructor() {
    // One that was just made may stand far below.
    afterRenderEffect(() => {
      const row = this.openRow();
      if (row) untracked(() => this.list().reveal(row));
    });
  }

  focus(): void {
    this.list().focus();
  }

  protected async turn(skill: SkillSummary, box: HTMLInputElement): Promise<void> {
    // The browser has already flipped the box, so a change that failed must be taken back by hand.
    if (!(await this.view.setEnabled(skill, box.checked))) box.checked = skill.enabled;
  }

  protected async run(action: string): Promise<void> {
    const skill = this.activeSkill();
    if (!skill) return;
    // The one entry that is added here; SkillActions does not know its id.
    if (action === 'turn') await this.view.setEnabled(skill, !skill.enabled);
    else await this.actions.run(action, skill);
  }
}
