/*
 * Shows one endpoint of the draft, with its editable details and its test result. The row does not
 * change the endpoint it is given: edits go out through `changed` as functions for the parent to
 * apply. Test state comes from the shared EndpointTests, which knows the endpoint by its id.
 */
import { Component, computed, inject, input, model, output } from '@angular/core';

import { pathParametersOf } from '#shared/connectors/path-parameters';
import { API_METHODS } from '#shared/records/api-endpoint';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../kit/select/select';
import type { Change } from '../../../../services/editing/record-editing';
import type { DraftEndpoint, DraftPair } from '../connector-draft';
import { PairRowsComponent } from '../pair-rows';
import { EndpointTests } from './endpoint-tests';
import { TestOutcomeComponent } from './test-outcome';

/** One endpoint: a line, and below it all that can be changed of it. */
@Component({
  selector: 'qx-endpoint-row',
  imports: [
    IconButtonComponent,
    IconComponent,
    PairRowsComponent,
    SelectComponent,
    TestOutcomeComponent,
  ],
  templateUrl: './endpoint-row.html',
  styleUrl: './endpoint-row.css',
})
export class EndpointRowComponent {
  protected readonly tests = inject(EndpointTests);

  readonly endpoint = input.required<DraftEndpoint>();
  readonly canRemove = input(true);
  /**
   * Two-way, because the parent can open the row and a test opens it too.
   */
  readonly expanded = model(false);
  readonly changed = output<Change<DraftEndpoint>>();
  readonly removed = output();

  protected readonly bodyExample = '{"key": "{{ input.params.value }}"}';
  protected readonly methods = API_METHODS.map((value) => ({ value, label: value }));
  protected readonly name = computed(() => this.endpoint().name || 'Unnamed endpoint');
  protected readonly variables = computed(() => pathParametersOf(this.endpoint().path));
  /**
   * Compares ids, so two endpoints with the same id would both show as being tested.
   */
  protected readonly isTesting = computed(() => this.tests.testing() === this.endpoint().id);

  /**
   * Merges only the named fields into the endpoint that the parent hands over. `void` drops the
   * object that Object.assign returns, so the change yields nothing.
   */
  protected set(changes: Partial<DraftEndpoint>): void {
    this.changed.emit((endpoint) => void Object.assign(endpoint, changes));
  }

  /**
   * The inner change receives the endpoint's own array and has to alter it in place.
   */
  protected changePairs(field: 'headers' | 'params', change: Change<DraftPair[]>): void {
    this.changed.emit((endpoint) => change(endpoint[field]));
  }

  /** What it answers shows below it, and so do the values that a test may lack. */
  protected test(): void {
    this.expanded.set(true);
    void this.tests.run(this.endpoint());
  }
}
