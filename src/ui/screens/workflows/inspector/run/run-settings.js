/**
 * Draws the foldable advanced part of a step's settings: retries, timeout, an internal note and
 * what happens on failure. It never writes to the step it shows. A field's text goes to a setter,
 * which checks it and emits through `changed` a function that alters a step, so applying it is up
 * to the parent. Which steps are unfolded is kept in OpenParts under their ids, not in the
 * component.
 */
var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    // For a class only the decorators and the target are passed, so c is 2 and r starts as the
    // class itself. The loop runs from the last decorator to the first, and what a decorator
    // returns replaces r. Only a call with more than three arguments, for a member, ends in
    // defineProperty.
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Component, computed, inject, input, output } from '@angular/core';
import { IconComponent } from '../../../../kit/icon/icon';
import { KeptTextDirective } from '../../step-editors/team/kept-text';
import { OpenParts } from '../open-parts';
/**
 * Used twice: as min and max of the input, and by wholeNumber, because those attributes do not
 * stop anyone from typing 50.
 */
const RETRIES = { least: 0, most: 20 };
const SECONDS = { least: 1, most: 86_400 };
/** Edits how a step runs: how often, how long, and what becomes of the run when it fails. */
let RunSettingsComponent = class RunSettingsComponent {
    open = inject(OpenParts);
    step = input.required();
    changed = output();
    limits = { retries: RETRIES, seconds: SECONDS };
    /**
     * Follows both signals, so the part folds or unfolds when the list of ids changes and also
     * when another step is passed in.
     */
    isOpen = computed(() => this.open.advancedStepIds().includes(this.step().id));
    isTeam = computed(() => this.step().type === 'SWARM_ORCHESTRATION');
    hint = computed(() => this.isTeam()
        ? 'description and failure behaviour'
        : 'retries, timeout, description and failure behaviour');
    /**
     * Only null and undefined become an empty field; a saved 0 still shows as "0".
     */
    numberText = (value) => String(value ?? '');
    toggle() {
        this.open.toggleAdvanced(this.step().id);
    }
    /** Without a number, that of the workflow counts. */
    setRetryCount(text) {
        // Three outcomes: "3" saves 3, an empty text removes the property, and anything else
        // without a number in it changes nothing.
        const count = wholeNumber(text, RETRIES);
        if (count !== undefined)
            this.changed.emit((step) => (step.retryCount = count));
        else if (!text)
            this.changed.emit((step) => delete step.retryCount);
    }
    setTimeoutSeconds(text) {
        const seconds = wholeNumber(text, SECONDS);
        // An emptied field emits nothing here, unlike the retries, so the step keeps its last
        // timeout.
        if (seconds !== undefined)
            this.changed.emit((step) => (step.timeoutSeconds = seconds));
    }
    setDescription(text) {
        this.changed.emit((step) => (step.description = text));
    }
    toggleContinueOnFailure() {
        // The function negates what it finds in the step it is given, not what was drawn; a
        // missing value becomes true.
        this.changed.emit((step) => (step.continueOnFailure = !step.continueOnFailure));
    }
};
RunSettingsComponent = __decorate([
    Component({
        selector: 'qx-run-settings',
        imports: [IconComponent, KeptTextDirective],
        template: `
    <button type="button" class="toggle" [attr.aria-expanded]="isOpen()" (click)="toggle()">
      <qx-icon name="chevron-right" [size]="14" />
      <span>Advanced run settings</span>
      <small>{{ hint() }}</small>
    </button>
    @if (isOpen()) {
      @if (!isTeam()) {
        <div class="limits">
          <label class="qx-field">
            <span class="qx-label">Retry failed step</span>
            <input
              #retries
              class="qx-input"
              type="number"
              inputmode="numeric"
              [min]="limits.retries.least"
              [max]="limits.retries.most"
              [qxKeptText]="numberText(step().retryCount)"
              (input)="setRetryCount(retries.value)"
            />
            <span class="qx-hint"
              >Extra attempts after the first failure. Leave at 0 for actions that could be
              duplicated.</span
            >
          </label>
          <label class="qx-field">
            <span class="qx-label">Stop after (seconds)</span>
            <input
              #seconds
              class="qx-input"
              type="number"
              inputmode="numeric"
              [min]="limits.seconds.least"
              [max]="limits.seconds.most"
              [qxKeptText]="numberText(step().timeoutSeconds)"
              (input)="setTimeoutSeconds(seconds.value)"
            />
            <span class="qx-hint">Maximum time allowed for this step.</span>
          </label>
        </div>
      }
      <label class="qx-field">
        <span class="qx-label">Internal note</span>
        <input
          #note
          class="qx-input"
          [value]="step().description"
          (input)="setDescription(note.value)"
        />
      </label>
      <label class="qx-choice">
        <input
          type="checkbox"
          [checked]="step().continueOnFailure"
          (change)="toggleContinueOnFailure()"
        />
        Continue eligible steps if this step fails
      </label>
    }
  `,
        styleUrl: './run-settings.css',
    })
], RunSettingsComponent);
export { RunSettingsComponent };
/** The nearest number that is allowed. */
function wholeNumber(text, { least, most }) {
    // Blank text has to become NaN by hand, since Number('') is 0 and would pass for a real entry.
    // For the retries "2.5" rounds to 3 and "25" is cut to 20; for the seconds "0" is raised to 1.
    const number = text.trim() ? Math.round(Number(text)) : NaN;
    return Number.isNaN(number) ? undefined : Math.min(Math.max(number, least), most);
}
