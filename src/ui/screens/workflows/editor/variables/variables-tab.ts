import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  linkedSignal,
} from '@angular/core';

import { WORKFLOW_VARIABLE_MAX_COUNT } from '#shared/workflow/variables';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { PageStateComponent } from '../../../../kit/page/page-state';
import { SelectComponent } from '../../../../kit/select/select';
import { CopyButtonComponent } from '../../../../kit/small/copy-button';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { PanelHeadingComponent } from '../panel-heading';
import { TabHeadingComponent } from '../tab-heading';
import { VARIABLE_TYPES } from './variable-values';
import { VariablesDraft } from './variables-draft';

/** The settings that every step of the workflow can read. */
@Component({
  selector: 'qx-variables-tab',
  imports: [
    CopyButtonComponent,
    FieldErrorComponent,
    IconButtonComponent,
    IconComponent,
    PageStateComponent,
    PanelHeadingComponent,
    SelectComponent,
    TabHeadingComponent,
  ],
  templateUrl: './variables-tab.html',
  styleUrl: './variables-tab.css',
})
export class VariablesTabComponent {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  protected readonly draft = inject(VariablesDraft);

  protected readonly most = WORKFLOW_VARIABLE_MAX_COUNT;
  protected readonly types = VARIABLE_TYPES.map((type) => ({ value: type, label: type }));
  protected readonly answers = ['true', 'false'].map((value) => ({ value, label: value }));
  protected readonly example = computed(() => this.draft.variableEntries()[0]);
  protected readonly advancedVariablesOpen = linkedSignal(() => this.draft.isJsonWrong());

  protected tokenOf(key: string): string {
    return `{{ variables.${key} }}`;
  }

  /** The name of a new variable is the first thing that it needs. */
  protected addVariable(): void {
    this.draft.addVariable();
    afterNextRender(
      () => {
        const fields = this.element.querySelectorAll<HTMLInputElement>('.name input');
        [...fields].at(-1)?.select();
      },
      { injector: this.injector },
    );
  }
}
