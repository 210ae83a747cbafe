/*
 * Form for one worker that reads and writes the worker draft in FleetView, which a component above
 * it must provide. Text, numbers and switches go straight into the draft; the capability boxes
 * pass through toggle(), which builds a new list. The pools to choose from come from the fleet as
 * it was last told, and saving waits until both a name and a pool are set. A draft with an id is
 * an update, one without it a registration.
 */
import { Component, computed, inject } from '@angular/core';

import { WORKER_CAPABILITIES, type WorkerCapability } from '#shared/channels/worker-fleet';

import { IconComponent } from '../../../kit/icon/icon';
import { SelectComponent } from '../../../kit/select/select';
import { FleetView } from './fleet-view';

/** Registers a worker, or changes a stored one. */
@Component({
  selector: 'qx-worker-editor',
  imports: [IconComponent, SelectComponent],
  host: { class: 'qx-card' },
  template: `
    <header>
      <qx-icon name="monitor" [size]="16" />
      <div>
        <h3>Local worker</h3>
        <p>Logical execution node hosted by this desktop process.</p>
      </div>
    </header>
    <div class="qx-field">
      <label class="qx-label" for="worker-name">Name</label>
      <input
        #name
        id="worker-name"
        class="qx-input"
        maxlength="100"
        placeholder="Build worker"
        autocomplete="off"
        [value]="worker().name"
        (input)="view.setWorker({ name: name.value })"
      />
    </div>
    <div class="qx-field">
      <span class="qx-label" id="worker-pool">Pool</span>
      <qx-select
        ariaLabelledBy="worker-pool"
        [searchable]="false"
        [options]="pools()"
        [value]="worker().poolId"
        (valueChange)="view.setWorker({ poolId: $event ?? '' })"
      />
    </div>
    <div class="qx-field">
      <label class="qx-label" for="worker-most">Concurrency</label>
      <input
        #most
        id="worker-most"
        type="number"
        class="qx-input"
        min="1"
        max="32"
        [value]="worker().maxConcurrency"
        (input)="view.setWorker({ maxConcurrency: most.valueAsNumber })"
      />
      <p class="qx-hint">At most three tasks run at once.</p>
    </div>
    <div class="capabilities" role="group" aria-label="Worker capabilities">
      @for (capability of capabilities; track capability) {
        <label class="qx-choice">
          <input
            #box
            type="checkbox"
            [disabled]="capability === 'general'"
            [checked]="worker().capabilities.includes(capability)"
            (change)="toggle(capability, box.checked)"
          />
          {{ capability }}
        </label>
      }
    </div>
    <label class="qx-choice">
      <input
        #enabled
        type="checkbox"
        [checked]="worker().enabled"
        (change)="view.setWorker({ enabled: enabled.checked })"
      />
      Enabled
    </label>
    <label class="qx-choice">
      <input
        #drain
        type="checkbox"
        [checked]="worker().drain"
        (change)="view.setWorker({ drain: drain.checked })"
      />
      Drain existing work
    </label>
    <footer>
      @if (worker().id) {
        <button type="button" class="qx-button qx-button-ghost" (click)="view.resetWorker()">
          Cancel
        </button>
      }
      <button type="button" class="qx-button" [disabled]="!canSave()" (click)="view.saveWorker()">
        {{ worker().id ? 'Update worker' : 'Register worker' }}
      </button>
    </footer>
  `,
  styleUrl: './fleet-editor.css',
})
export class WorkerEditorComponent {
  protected readonly view = inject(FleetView);
  protected readonly worker = this.view.worker;
  protected readonly capabilities = WORKER_CAPABILITIES;
  /**
   * Empty until the fleet is loaded. The id is the value and the name just the label, so two pools
   * of the same name stay apart.
   */
  protected readonly pools = computed(() =>
    (this.view.fleet()?.pools ?? []).map(({ id, name }) => ({ value: id, label: name })),
  );
  /**
   * poolId is '' when the fleet has no pool or the choice was cleared, so a worker cannot be
   * registered before there is a pool to put it in.
   */
  protected readonly canSave = computed(() => {
    const { name, poolId } = this.worker();
    return !this.view.busy() && name.trim() !== '' && poolId !== '';
  });

  /** Every worker takes general work. */
  protected toggle(capability: WorkerCapability, on: boolean): void {
    // The box for 'general' is disabled as well; this keeps the rule in the draft even if a change
    // event arrives.
    if (capability === 'general') return;
    // Taken out first and put back at the end only when on, so this capability cannot end up in
    // the list twice. From ['general', 'a', 'b'], turning 'a' off gives ['general', 'b'], and
    // turning it on again ['general', 'b', 'a'].
    const others = this.worker().capabilities.filter((each) => each !== capability);
    this.view.setWorker({ capabilities: on ? [...others, capability] : others });
  }
}
