/**
 * Turns a workflow step and the app's settings into checkboxes for notification channels and,
 * below them, for the destinations those channels can reach. The computed values read the `step`
 * input and the settings signal, and the template reads the computed values. A click edits nothing
 * here: it emits through `changed` a function that edits whatever step it is given, so whoever
 * listens must run it. The helper at the top applies the component decorator to the finished
 * class.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    // With two arguments, as in the call below, `c` is 2 and `r` starts as the class itself; a
    // property descriptor only matters from three arguments on.
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    // A `Reflect.decorate` found at run time takes over; otherwise the loop runs the decorators
    // from last to first and keeps the old `r` when one returns nothing.
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Component, computed, inject, input, output } from '@angular/core';
import { RouterLink } from '@angular/router';
import { SettingsStore } from '../../../../services/settings-store';
import { WorkflowEditing } from '../../editing/workflow-editing';
import { toggled } from '../step-edits';
import { stepsTabOf } from '../workflow-address';
import { CHANNELS, isChannelReady, listOf, notificationTargets, toggleChannel, } from './destinations';
/** Chooses on which channels a step sends its message, and to whom. */
let NotificationChoiceComponent = class NotificationChoiceComponent {
    /**
     * Can hold null, which the values below treat differently from settings that contain no
     * destinations.
     */
    settings = inject(SettingsStore).settings;
    editing = inject(WorkflowEditing);
    step = input.required();
    changed = output();
    /**
     * Gives an empty list for missing settings too, so an empty result alone does not prove that
     * nothing is configured.
     */
    known = computed(() => {
        const settings = this.settings();
        return settings ? notificationTargets(settings) : [];
    });
    /**
     * The null check keeps the invitation hidden while there are no settings to judge by.
     */
    isUnconfigured = computed(() => this.settings() !== null && this.known().length === 0);
    targets = computed(() => listOf(this.step(), 'targets'));
    channels = computed(() => {
        const settings = this.settings();
        const chosen = listOf(this.step(), 'channels');
        return CHANNELS.map((channel) => {
            // A channel without a `missing` text is ready even without settings; one with that
            // text needs both settings and a passing `isChannelReady`.
            const isReady = !channel.missing || (settings && isChannelReady(channel.id, settings));
            const isChosen = chosen.includes(channel.id);
            // What was chosen can always be taken back.
            const isOff = !isReady && !isChosen;
            // A channel that is chosen but not ready stays enabled, yet its title still tells what
            // is missing.
            return { ...channel, isChosen, isOff, title: isReady ? channel.hint : channel.missing };
        });
    });
    /** Those of the chosen channels, and what was chosen but is gone. */
    offered = computed(() => {
        const channels = listOf(this.step(), 'channels');
        const known = this.known();
        // With targets `a` and `b` chosen and only `a` known, `lost` is `['b']`.
        const lost = this.targets().filter((id) => !known.some((target) => target.id === id));
        // Lost ids are listed whatever channels are chosen, since their real type can no longer be
        // looked up; the id serves as label, and the checkbox lets the user remove it.
        return [
            ...known.filter(({ type }) => channels.includes(type)),
            ...lost.map((id) => ({ id, label: id, type: 'toast', detail: 'Not available' })),
        ];
    });
    returnTo = computed(() => stepsTabOf(this.editing.workflow()));
    /**
     * Inside the emitted function `toggleChannel` is the imported helper, not this method; the
     * known destinations are read at the click and handed to it.
     */
    toggleChannel(channel) {
        const targets = this.known();
        this.changed.emit((step) => toggleChannel(step, channel, targets));
    }
    /**
     * Reads the list from the step passed to the function rather than from the input, so the edit
     * builds on the state it is applied to.
     */
    toggleTarget(id) {
        this.changed.emit((step) => {
            step.inputs['targets'] = toggled(listOf(step, 'targets'), id);
        });
    }
};
// The result is assigned back because a decorator may return another class in place of the one it
// got.
NotificationChoiceComponent = __decorate([
    Component({
        selector: 'qx-notification-choice',
        imports: [RouterLink],
        template: `
    <div class="choices">
      @for (channel of channels(); track channel.id) {
        <label class="qx-choice" [title]="channel.title" [class.faint]="channel.isOff">
          <input
            type="checkbox"
            [checked]="channel.isChosen"
            [disabled]="channel.isOff"
            (change)="toggleChannel(channel.id)"
          />
          {{ channel.label }}
          @if (channel.isOff) {
            <small>Not set up</small>
          }
        </label>
      }
    </div>
    @if (offered().length > 0) {
      <div class="choices targets" role="group" aria-label="Destinations">
        @for (target of offered(); track target.id) {
          <label class="qx-choice">
            <input
              type="checkbox"
              [checked]="targets().includes(target.id)"
              (change)="toggleTarget(target.id)"
            />
            <span>
              <strong>{{ target.label }}</strong> <small>{{ target.detail }}</small>
            </span>
          </label>
        }
      </div>
    }
    @if (isUnconfigured()) {
      <div class="invitation">
        <strong>Add reusable delivery destinations</strong>
        <p>
          Email and Webhook become selectable after an active destination is configured. Configure
          once, then reuse it in every workflow.
        </p>
        <a routerLink="/workflows/notification-channels" [queryParams]="{ returnTo: returnTo() }"
          >Configure notification channels</a
        >
      </div>
    }
  `,
        styleUrl: './notification-choice.css',
    })
], NotificationChoiceComponent);
export { NotificationChoiceComponent };
