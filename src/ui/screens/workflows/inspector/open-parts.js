var __decorate = (this && this.__decorate) || function (decorators, target, key, desc) {
    var c = arguments.length, r = c < 3 ? target : desc === null ? desc = Object.getOwnPropertyDescriptor(target, key) : desc, d;
    if (typeof Reflect === "object" && typeof Reflect.decorate === "function") r = Reflect.decorate(decorators, target, key, desc);
    else for (var i = decorators.length - 1; i >= 0; i--) if (d = decorators[i]) r = (c < 3 ? d(r) : c > 3 ? d(target, key, r) : d(target, key)) || r;
    return c > 3 && r && Object.defineProperty(target, key, r), r;
};
import { Injectable, signal } from '@angular/core';
import { toggled } from './step-edits';
/** What the user opened inside the steps. It stays open while the canvas is there. */
let OpenParts = class OpenParts {
    /** The steps whose run settings are open. */
    advancedStepIds = signal([]);
    /** The chosen tab of each step that renders templates. */
    activeTemplateTabs = signal(new Map());
    toggleAdvanced(stepId) {
        this.advancedStepIds.update((open) => toggled(open, stepId));
    }
    showTemplateTab(stepId, tabId) {
        this.activeTemplateTabs.update((tabs) => new Map(tabs).set(stepId, tabId));
    }
};
OpenParts = __decorate([
    Injectable()
], OpenParts);
export { OpenParts };
