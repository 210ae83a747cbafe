/*
 * Form for one concurrency pool that keeps no values of its own. Each input writes its field into
 * the shared draft in FleetView and shows what the draft holds, so choosing a pool elsewhere fills
 * the form by itself. Whether the draft has an id decides between 'Create pool' and 'Update pool',
 * and whether there is a Cancel button.
 */
import { Component, computed, inject } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { FleetView } from './fleet-view';

/** Makes a pool, or changes a stored one. */
@Component({
  selector: 'qx-pool-editor',
  imports: [IconComponent],
  host: { class: 'qx-card' },
  template: `
    <header>
      <qx-icon name="layers" [size]="16" />
      <div>
        <h3>Concurrency pool</h3>
        <p>Cap aggregate execution independently of worker limits.</p>
      </div>
    </header>
    <div class="qx-field">
      <label class="qx-label" for="pool-name">Name</label>
      <input
        #name
        id="pool-name"
        class="qx-input"
        maxlength="100"
        placeholder="Build pool"
        autocomplete="off"
        [value]="pool().name"
        (input)="view.setPool({ name: name.value })"
      />
    </div>
    <div class="qx-field">
      <label class="qx-label" for="pool-most">Maximum concurrency</label>
      <input
        #most
        id="pool-most"
        type="number"
        class="qx-input"
        min="1"
        max="100"
        [value]="pool().maxConcurrency"
        (input)="view.setPool({ maxConcurrency: most.valueAsNumber })"
      />
      <p class="qx-hint">At most three tasks run at once.</p>
    </div>
    <label class="qx-choice">
      <input
        #enabled
        type="checkbox"
        [checked]="pool().enabled"
        (change)="view.setPool({ enabled: enabled.checked })"
      />
      Accept new leases
    </label>
    <footer>
      @if (pool().id) {
        <button type="button" class="qx-button qx-button-ghost" (click)="view.resetPool()">
          Cancel
        </button>
      }
      <button type="button" class="qx-button" [disabled]="!canSave()" (click)="view.savePool()">
        {{ pool().id ? 'Update pool' : 'Create pool' }}
      </button>
    </footer>
  `,
  styleUrl: './fleet-editor.css',
})
export class PoolEditorComponent {
  protected readonly view = inject(FleetView);
  /**
   * The signal itself, not a copy: it stays in step when FleetView resets or replaces the draft.
   * An emptied number field puts NaN in it, which savePool() turns into 0.
   */
  protected readonly pool = this.view.pool;
  /**
   * A name of blanks is refused, yet the name is sent as typed, blanks at its ends included.
   */
  protected readonly canSave = computed(() => !this.view.busy() && this.pool().name.trim() !== '');
}
