/*
 * Renders the draft's form in the same runtime component that takes fields and a layout, with its
 * preview flag on, at one of two widths. The form comes from `FormBuilder.calmForm`, and an empty
 * state stands in while that has no fields. The chosen width is kept in `FormBuilder` too, so this
 * component holds no state of its own. `OpenApp` only supplies the app's id, which is an empty
 * string while a new app was never saved.
 */
import { Component, inject } from '@angular/core';

import { counted } from '#shared/text/counted';

import { FormRuntimeComponent } from '../../../kit/form-runtime/form-runtime';
import { PageStateComponent } from '../../../kit/page/page-state';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { FormBuilder } from './form-builder';
import { OpenApp } from './open-app';

/** The form as people will fill it in. What is tried in it is never sent. */
@Component({
  selector: 'qx-live-preview',
  imports: [FormRuntimeComponent, IconButtonComponent, PageStateComponent],
  template: `
    <header>
      <div>
        <h2>Live Form Preview</h2>
        <p class="qx-hint">WYSIWYG preview updating in real time</p>
      </div>
      @let count = builder.formFieldCount();
      <span class="qx-hint">{{ counted(count, 'field') }}</span>
      @for (width of widths; track width.id) {
        <button
          small
          [qxIconButton]="width.icon"
          [label]="width.label"
          [attr.aria-pressed]="builder.previewWidth() === width.id"
          (click)="builder.previewWidth.set(width.id)"
        ></button>
      }
    </header>
    <div class="body">
      @if (builder.calmForm().fields.length > 0) {
        <qx-form-runtime
          [preview]="true"
          [appId]="open.selectedId() ?? ''"
          [compact]="true"
          [class.narrow]="builder.previewWidth() === 'narrow'"
          [fields]="builder.calmForm().fields"
          [layout]="builder.calmForm().layout"
        />
      } @else {
        <qx-page-state
          kind="empty"
          icon="eye"
          title="Nothing to see yet"
          message="The form shows here as soon as it has a field."
        />
      }
    </div>
  `,
  styles: `
    :host {
      display: flex;
      min-width: 0;
      min-height: 0;
      flex-direction: column;
      overflow: hidden;
      border: 1px solid var(--qx-border);
      border-radius: var(--qx-radius-large);
      background: var(--qx-surface);
    }

    header {
      display: flex;
      flex: none;
      gap: var(--qx-space-1);
      align-items: center;
      padding: var(--qx-space-2) var(--qx-space-3) var(--qx-space-2) var(--qx-space-4);
      border-bottom: 1px solid var(--qx-border);
    }

    header > div {
      flex: 1;
      min-width: 0;
    }

    header > span {
      margin-inline-end: var(--qx-space-2);
      white-space: nowrap;
    }

    h2 {
      font-size: var(--qx-type-control);
    }

    .body {
      flex: 1 1 0;
      min-height: 0;
      padding: var(--qx-space-4);
      overflow: auto;
    }

    .narrow {
      max-width: 22rem;
      margin-inline: auto;
    }
  `,
})
export class LivePreviewComponent {
  /**
   * A template reaches only members of its class, so the imported function needs a field here.
   */
  protected readonly counted = counted;
  protected readonly builder = inject(FormBuilder);
  protected readonly open = inject(OpenApp);
  /**
   * Each `id` is compared with `previewWidth` and written to it on a click. `as const` keeps the
   * ids and icons as literal types; as plain strings they would not fit a signal or an input that
   * takes only certain names. Only 'narrow' changes the styles: it limits the form to 22rem and
   * centres it, while 'desktop' leaves it at full width.
   */
  protected readonly widths = [
    { id: 'desktop' as const, icon: 'monitor' as const, label: 'Desktop width' },
    { id: 'narrow' as const, icon: 'phone' as const, label: 'Narrow width' },
  ];
}
