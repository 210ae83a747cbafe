/*
 * Shows where a step gets its repositories from and turns edits into changes for the parent to
 * apply. The component keeps no copy of the settings: its signals derive the mode, the rows, the
 * key and the path from the `step` input, and the handlers emit functions by way of `edit`, which
 * narrows a change of the step to its inputs. The screen therefore moves on only when the parent
 * passes in a changed step. Adding and removing a row also ask for the focus to move after the
 * next render.
 */
import { Component, computed, input, output } from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../kit/select/select';
import type { SelectOption } from '../../../../kit/select/select-option';
import type { Change } from '../../editing/workflow-editing';
import { type VariableGroup, tokenOf } from '../../variables/variable-group';
import { VariablePickerComponent } from '../../variables/variable-picker';
import { KeptTextDirective } from '../kept-text';
import { injectRowFocus } from '../row-focus';
import {
  type RepositoryRow,
  type SourceMode,
  addRepository,
  chooseSourceMode,
  editRepository,
  makePrimary,
  removeRepository,
  repositoriesKeyOf,
  repositoriesOf,
  sourceModeOf,
} from './repositories';

/** Edits where a step gets its repositories from. */
@Component({
  selector: 'qx-repo-clone-editor',
  imports: [
    IconButtonComponent,
    IconComponent,
    KeptTextDirective,
    SelectComponent,
    VariablePickerComponent,
  ],
  templateUrl: './repo-clone-editor.html',
  styleUrl: './repo-clone-editor.css',
})
export class RepoCloneEditorComponent {
  readonly step = input.required<WorkflowStep>();
  readonly varsAll = input<readonly VariableGroup[]>([]);
  readonly changed = output<Change<WorkflowStep>>();

  protected readonly sources: readonly SelectOption<SourceMode>[] = [
    { value: 'trigger', label: 'Use project folders from task triggers' },
    { value: 'configured', label: 'Configure specific repository URLs' },
    { value: 'variable', label: 'Read dynamic repository list from variable' },
  ];

  private readonly focusRow = injectRowFocus();
  private readonly inputs = computed(() => this.step().inputs);
  protected readonly mode = computed(() => sourceModeOf(this.inputs()));
  protected readonly rows = computed(() => repositoriesOf(this.inputs()));
  protected readonly outputKey = computed(() => repositoriesKeyOf(this.inputs()));
  protected readonly indexesAll = computed(() => this.inputs()['indexAll'] === true);
  /**
   * The default stands in only for null or undefined, so an empty text that is stored does not
   * turn back into the default path.
   */
  protected readonly listPath = computed(() =>
    plainText(this.inputs()['repositoryListPath'] ?? 'input.params.repositories'),
  );

  protected set(key: string, value: unknown): void {
    this.edit((inputs) => (inputs[key] = value));
  }

  /**
   * The select may report that nothing is chosen. That is ignored, so a stored mode is not
   * overwritten with an empty one.
   */
  protected chooseMode(mode: SourceMode | null | undefined): void {
    if (mode) this.edit((inputs) => chooseSourceMode(inputs, mode));
  }

  protected add(): void {
    this.edit(addRepository);
    // The row does not exist yet. `Infinity` is cut down to the last row after the render, which
    // is then the new one.
    this.focusRow(Infinity);
  }

  protected setRow(index: number, change: Partial<RepositoryRow>): void {
    this.edit((inputs) => editRepository(inputs, index, change));
  }

  /** There is always a primary repository: the tick moves, but never goes. */
  protected makePrimary(index: number, box: HTMLInputElement): void {
    // A click on the ticked box unticks it in the page while the row's `primary` stays true, so a
    // binding would see no difference to write back. Setting it by hand restores the tick.
    box.checked = true;
    this.edit((inputs) => makePrimary(inputs, index));
  }

  protected remove(index: number): void {
    this.edit((inputs) => removeRepository(inputs, index));
    // After the removal this index belongs to the row that moved up. Without a row there, the last
    // one gets the focus, or the add button if the list is empty.
    this.focusRow(index);
  }

  protected pickPath(reference: string): void {
    this.set('repositoryListPath', tokenOf(reference));
  }

  private edit(change: Change<JsonRecord>): void {
    this.changed.emit(({ inputs }) => change(inputs));
  }
}
