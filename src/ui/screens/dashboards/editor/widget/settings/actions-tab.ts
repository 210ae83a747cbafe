/*
 * Lets the user list what clicks in the widget do and edit each entry. Adding, changing and
 * removing all build a new array and hand it to save, which stores it in the WidgetDraft as a
 * display option. The list on screen is computed from that draft, so there is no second copy to
 * keep in step. SettingsChoices supplies the apps, dashboards and workflows that an action can
 * point to, and SourceSample the field names.
 */
import { Component, computed, inject } from '@angular/core';

import type { WidgetAction } from '#shared/dashboards/definition';
import { WIDGET_TYPE_CATALOGUE, triggersOf } from '#shared/dashboards/widget-types';

import { IconComponent } from '../../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../../kit/select/select';
import type { SelectOption } from '../../../../../kit/select/select-option';
import { SuggestInputComponent } from '../../../../../kit/select/suggest-input';
import { actionsOf } from '../../../widgets/actions-of';
import { NameValuesComponent } from './name-values';
import { SettingsChoices } from './settings-choices';
import { SourceSample } from './source-sample';
import { WidgetDraft } from './widget-draft';

const TYPES: readonly SelectOption<WidgetAction['targetType']>[] = [
  { value: 'open_app', label: 'Open an app form' },
  { value: 'drill_through', label: 'Open another dashboard' },
  { value: 'cross_filter', label: 'Filter this dashboard' },
  { value: 'open_url', label: 'Open a link' },
  { value: 'view_payload', label: 'Show the full record' },
  { value: 'run_workflow', label: 'Run a workflow' },
];

/** Stored by others, and the same as an offered one. */
const ALIASES: Readonly<Partial<Record<WidgetAction['targetType'], WidgetAction['targetType']>>> = {
  drill_down: 'cross_filter',
  open_modal: 'view_payload',
};

const STYLES = [
  { value: 'primary', label: 'Primary' },
  { value: 'secondary', label: 'Secondary' },
  { value: 'ghost', label: 'Subtle' },
  { value: 'success', label: 'Success' },
  { value: 'danger', label: 'Danger' },
];

/** What clicks in the widget do. */
@Component({
  selector: 'qx-widget-actions-tab',
  imports: [
    IconButtonComponent,
    IconComponent,
    NameValuesComponent,
    SelectComponent,
    SuggestInputComponent,
  ],
  templateUrl: './actions-tab.html',
  styleUrl: './settings-tab.css',
  styles: `
    li {
      display: grid;
      gap: var(--qx-space-3);
      padding: var(--qx-space-3);
      border-radius: var(--qx-radius);
      background: var(--qx-surface-2);
    }
  `,
})
export class ActionsTabComponent {
  protected readonly draft = inject(WidgetDraft);
  private readonly choices = inject(SettingsChoices);
  private readonly sample = inject(SourceSample);

  protected readonly types = TYPES;
  protected readonly styles = STYLES;

  protected readonly actions = computed(() => actionsOf(this.draft.widget()));
  protected readonly triggerOptions = computed(() =>
    triggersOf(this.draft.widget().type).map(([value, label]) => ({ value, label })),
  );
  /**
   * Falls back to the raw type when the catalogue has no entry for it, so there is still a name to
   * show.
   */
  protected readonly typeName = computed(() => {
    const { type } = this.draft.widget();
    return WIDGET_TYPE_CATALOGUE.find((entry) => entry.type === type)?.name ?? type;
  });
  protected readonly fields = computed(() =>
    this.sample.fields().map(({ key }) => ({ value: key, label: key })),
  );
  protected readonly apps = computed(() => named('— Choose an app —', this.choices.apps()));
  protected readonly dashboards = computed(() =>
    named('— Choose a dashboard —', this.choices.dashboards()),
  );
  protected readonly workflows = computed(() =>
    named('— Choose a workflow —', this.choices.workflows()),
  );
  /**
   * Worked out once, when the component is created, unlike the computed lists above.
   */
  protected readonly filters = named(
    '— Dashboard filter —',
    this.draft.dashboard.globalFilters.map(({ key, label }) => ({ id: key, name: label })),
  );

  protected add(): void {
    // The count of ids is only a first guess, as removals leave gaps. With action-1 and action-3
    // in use the guess is 3, which is taken, so the loop goes on to action-4.
    const used = new Set(this.actions().map(({ id }) => id));
    let number = used.size + 1;
    while (used.has(`action-${number}`)) number++;
    // The first trigger that this type of widget offers is the default. A type that offers none
    // leaves the trigger undefined.
    const [trigger] = this.triggerOptions();
    const action: WidgetAction = {
      id: `action-${number}`,
      trigger: trigger?.value,
      targetType: 'open_app',
      label: '',
    };
    this.save([...this.actions(), action]);
  }

  protected set(index: number, change: Partial<WidgetAction>): void {
    this.save(
      this.actions().map((action, position) =>
        position === index ? { ...action, ...change } : action,
      ),
    );
  }

  protected remove(index: number): void {
    this.save(this.actions().toSpliced(index, 1));
  }

  /**
   * Translates for showing only: a stored drill_down appears as cross_filter, while the action
   * itself stays as it is until another type is chosen.
   */
  protected readonly offeredType = ({ targetType }: WidgetAction) =>
    ALIASES[targetType] ?? targetType;

  /**
   * An empty label counts as none, so a new action is called "Open an app form". The lookup goes
   * through offeredType because the aliases have no entry of their own in TYPES.
   */
  protected readonly titleOf = (action: WidgetAction) =>
    action.label || TYPES.find(({ value }) => value === this.offeredType(action))?.label;

  /**
   * Takes the complete list, not a change to it, so callers must pass along the actions that they
   * leave alone.
   */
  private save(actions: readonly WidgetAction[]): void {
    this.draft.setDisplay({ actions });
  }
}

/**
 * Puts an entry with an empty value first, which stands for no choice. As a const it exists only
 * once the module has run to its end, which is early enough because the class calls it when an
 * instance is created.
 */
const named = (
  nothing: string,
  records: readonly { readonly id: string; readonly name: string }[],
): readonly SelectOption<string>[] => [
  { value: '', label: nothing },
  ...records.map(({ id, name }) => ({ value: id, label: name })),
];
