/*
 * Shows the readiness contract held by the injected ProjectReadinessModel as a row of labelled
 * counts, with a label for the repair of its findings. Both are computed from the model's signals,
 * so they follow it and the panel keeps no copy. What the panel itself takes in is the read-only
 * flag, and what it sends out is the text of openSpec.
 */
import { Component, booleanAttribute, computed, inject, input, output } from '@angular/core';

import { counted } from '#shared/text/counted';

import { IconComponent } from '../../../../kit/icon/icon';
import { LoaderComponent } from '../../../../kit/small/loader';
import { ProjectReadinessModel } from './project-readiness-model';
import { ReadinessFindingComponent } from './readiness-finding';

/** What stands in the way of a build, and what can be done about each of it. */
@Component({
  selector: 'qx-project-readiness-panel',
  imports: [IconComponent, LoaderComponent, ReadinessFindingComponent],
  templateUrl: './project-readiness-panel.html',
  styleUrl: './project-readiness-panel.css',
})
export class ProjectReadinessPanelComponent {
  protected readonly model = inject(ProjectReadinessModel);

  readonly readOnly = input(false, { transform: booleanAttribute });
  readonly openSpec = output<string>();

  /**
   * Counts only the findings that the model lists as repairable, not the blockers and warnings of
   * the summary.
   */
  protected readonly repairLabel = computed(() => {
    const count = this.model.repairableFindings().length;
    return `Repair ${counted(count, 'finding')}`;
  });
  /**
   * Empty until the model has a contract. A tone depends on the count: 2 blockers and 0 warnings
   * give 'is-danger' and ''.
   */
  protected readonly summary = computed(() => {
    const contract = this.model.contract();
    if (!contract) return [];
    const { blockerCount, warningCount } = contract;
    return [
      { label: 'Specifications', value: contract.specCount },
      { label: 'Skills', value: contract.skillCount },
      { label: 'Rules', value: contract.ruleCount },
      { label: 'Dependencies', value: contract.dependencyCount },
      { label: 'Blockers', value: blockerCount, tone: blockerCount > 0 ? 'is-danger' : '' },
      { label: 'Warnings', value: warningCount, tone: warningCount > 0 ? 'is-warning' : '' },
      { label: 'Waived', value: contract.waivedCount },
    ];
  });
}
