/*
 * Lists the manifest's `advisories` and lets one at a time be written, changed or withdrawn. The
 * base class holds the open form and finds its entry again on saving, while this class supplies
 * the list's key, both conversions and the wording. Severities are stored as plain values and get
 * their label and colour only for display.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component } from '@angular/core';

import { counted } from '#shared/text/counted';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { SelectComponent } from '../../../../kit/select/select';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import {
  ADVISORY_SEVERITIES,
  type AdvisoryForm,
  advisoryToForm,
  applyAdvisoryForm,
} from '../manifest/advisory';
import { optionsOf, severityLabel } from './labels';
import { ManifestListBlock } from './manifest-list-block';
import { TextFieldComponent } from './text-field';

/** Warnings that reach everybody who installed an affected version. */
@Component({
  selector: 'qx-advisories-block',
  imports: [
    FieldErrorComponent,
    IconButtonComponent,
    IconComponent,
    NgTemplateOutlet,
    SelectComponent,
    TextFieldComponent,
  ],
  templateUrl: './advisories-block.html',
  styleUrl: './block.css',
})
export class AdvisoriesBlockComponent extends ManifestListBlock<AdvisoryForm> {
  protected readonly counted = counted;
  protected readonly list = 'advisories';
  protected readonly toForm = advisoryToForm;
  protected readonly applyForm = applyAdvisoryForm;
  protected readonly advisorySeverityOptions = optionsOf(ADVISORY_SEVERITIES, severityLabel);
  protected readonly severityLabel = severityLabel;

  /**
   * Takes any string, as the manifest may hold a severity that is not in the list. So "high",
   * "critical" and an unknown "urgent" all get the danger tone, and only "low" gets none.
   */
  protected toneOf(severity: string): string {
    if (severity === 'low') return '';
    return severity === 'moderate' ? 'qx-tone-warning' : 'qx-tone-danger';
  }

  /**
   * `id` only words the question; the entry is removed by its `index`.
   */
  protected deleteAdvisory(index: number, id: string): void {
    void this.remove(
      index,
      {
        title: `Withdraw advisory ${id}?`,
        message: 'People who already installed this connector will stop being warned about it.',
        confirmText: 'Withdraw advisory',
      },
      'Not Withdrawn',
    );
  }
}
