/*
 * Frames the form builder: tabs for fields, layout, validation and logic, with a live preview of
 * the form. It holds little state of its own; the draft comes from OpenApp, and the counts and the
 * maximized state from FormBuilder. While maximized, the host element is announced as a modal
 * dialog with its own label. Otherwise these attributes are null, which makes Angular take them
 * off the element.
 */
import { Component, computed, inject, signal } from '@angular/core';

import { AiAvailabilityDirective } from '../../../kit/ai/ai-availability';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { TabDirective, TabsDirective } from '../../../kit/tabs/tabs';
import { AppSaving } from './app-saving';
import { LayoutAreaComponent } from './areas/layout/layout-area';
import { LogicAreaComponent } from './areas/logic/logic-area';
import { ValidationAreaComponent } from './areas/validation/validation-area';
import { FieldListComponent } from './fields/field-list';
import { FormBuilder } from './form-builder';
import { AppAi } from './app-ai';
import { LivePreviewComponent } from './live-preview';
import { OpenApp } from './open-app';

/** Where the form of the app is built, beside the form as people will see it. */
@Component({
  selector: 'qx-form-builder',
  imports: [
    AiAvailabilityDirective,
    FieldListComponent,
    IconButtonComponent,
    IconComponent,
    LayoutAreaComponent,
    LivePreviewComponent,
    LogicAreaComponent,
    TabDirective,
    TabsDirective,
    ValidationAreaComponent,
  ],
  host: {
    '[class.is-peeking]': 'isPeeking()',
    '[class.is-maximized]': 'builder.builderMaximized()',
    '[attr.role]': "builder.builderMaximized() ? 'dialog' : null",
    '[attr.aria-modal]': 'builder.builderMaximized() || null',
    '[attr.aria-label]': "builder.builderMaximized() ? 'Form Builder, maximized' : null",
  },
  templateUrl: './form-builder-frame.html',
  styleUrl: './form-builder-frame.css',
})
export class FormBuilderComponent {
  /**
   * These services are protected, not private, so that the template and the host bindings can
   * reach them.
   */
  protected readonly open = inject(OpenApp);
  protected readonly builder = inject(FormBuilder);
  protected readonly saving = inject(AppSaving);
  protected readonly ai = inject(AppAi);

  /** In a narrow window, where the form has no place beside its settings. */
  protected readonly isPeeking = signal(false);

  /**
   * An empty name counts as no name. The title then tells an app that is selected from one that
   * has no id yet.
   */
  protected readonly appName = computed(
    () => this.open.draft()?.name || (this.open.selectedId() ? 'Edit App' : 'Untitled app'),
  );
  /**
   * The ids are literal types, so they can be matched against the known areas. Layout and
   * validation have a fixed 0, which says nothing about how much they contain; the other two
   * follow the draft.
   */
  protected readonly areas = computed(() => [
    { id: 'fields' as const, label: 'Fields', count: this.builder.formFieldCount() },
    { id: 'layout' as const, label: 'Layout', count: 0 },
    { id: 'validation' as const, label: 'Validation', count: 0 },
    { id: 'logic' as const, label: 'Logic', count: this.builder.layout().rules.length },
  ]);
}
