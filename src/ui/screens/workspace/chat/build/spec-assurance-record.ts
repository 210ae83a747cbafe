/*
 * Tells how far a spec is assured, and opens a record with its contract and the checks behind that
 * verdict. What is shown is derived from the one spec input, so a new spec object renews label,
 * tone, icon and lists together. The component's own state is just whether the record is open,
 * which the toggle and the close button change. The header of the record repeats the icon, tone
 * and label of the line, so both read the same computed values.
 */
import { Component, computed, input, signal } from '@angular/core';

import type { ProjectSpec } from '#shared/records/project';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';

/**
 * Keyed by plain strings, so a status without an entry still compiles; status() then falls back on
 * a general label.
 */
const STATUSES: Readonly<Record<string, string>> = {
  implementing: 'Implementing',
  awaiting_verification: 'Awaiting verification',
  verified: 'Verified',
  grandfathered: 'Legacy completion',
  partially_verified: 'Partially verified',
  blocked: 'Blocked',
  failed: 'Assurance failed',
};

/**
 * Why a spec counts as complete, or does not. Its parts stand in the grid of the list: a button beside
 * a spec that is verified, a line of its own below any other, and the record below that.
 */
@Component({
  selector: 'qx-spec-assurance-record',
  imports: [IconButtonComponent, IconComponent],
  template: `
    @if (isVerified()) {
      <button
        qxIconButton="shield"
        label="Why is this complete?"
        small
        [size]="12"
        [attr.aria-expanded]="open()"
        (click)="open.set(!open())"
      ></button>
    } @else {
      <button
        type="button"
        class="toggle"
        [class]="tone()"
        [attr.aria-expanded]="open()"
        (click)="open.set(!open())"
      >
        <qx-icon [name]="icon()" [size]="12" />
        {{ status() }}
      </button>
    }
    @if (open()) {
      <div class="record">
        <header>
          <qx-icon [name]="icon()" [size]="14" />
          <h4>Project Assurance Record</h4>
          <span class="status" [class]="tone()">{{ status() }}</span>
          <button qxIconButton="x" label="Close" small (click)="open.set(false)"></button>
        </header>
        @for (part of contract(); track part.label) {
          <p class="label">{{ part.label }}</p>
          <ul>
            @for (entry of part.entries; track $index) {
              <li>{{ entry }}</li>
            }
          </ul>
        }
        @if (result(); as result) {
          <p class="label">Checks</p>
          <ul>
            @for (check of result.checks; track check.id) {
              <li class="check" [class]="toneOf(check)">
                <qx-icon [name]="check.passed ? 'check' : 'alert'" [size]="12" />
                <span>
                  <strong>{{ check.label }}</strong> {{ check.detail }}
                  @if (!check.passed && check.paths; as paths) {
                    <small>{{ paths.join(', ') }}</small>
                  }
                </span>
              </li>
            }
          </ul>
          @if (result.status !== 'verified') {
            <p>
              <span
                class="qx-badge"
                [class]="
                  result.status === 'partially_verified' ? 'qx-tone-warning' : 'qx-tone-danger'
                "
              >
                {{ result.status === 'partially_verified' ? 'Needs Review' : 'Assurance Issues' }}
              </span>
              {{ result.summary }}
            </p>
          }
        }
      </div>
    }
  `,
  styleUrl: './spec-assurance-record.css',
})
export class SpecAssuranceRecordComponent {
  readonly spec = input.required<ProjectSpec>();
  /**
   * Not bound to the input: when the list gets a newer object for the same spec, an open record
   * stays open, because the rows are tracked by id.
   */
  protected readonly open = signal(false);

  protected readonly result = computed(() => this.spec().assuranceResult);
  /**
   * Goes by the assurance and not by the build: a spec with the status 'done' is not verified for
   * that alone.
   */
  protected readonly isVerified = computed(() => this.spec().assuranceStatus === 'verified');
  protected readonly icon = computed(() => (this.isVerified() ? 'check' : 'shield'));
  protected readonly status = computed(() => {
    const { assuranceStatus, assuranceResult } = this.spec();
    // Without a single check there is nothing that could have failed, so the label is milder. With
    // one check or more, the same status reads 'Assurance failed'.
    if (assuranceStatus === 'failed' && !assuranceResult?.checks?.length) return 'Not verified';
    return STATUSES[assuranceStatus] ?? 'Completion contract';
  });
  /**
   * The class for the colour, empty where no verdict is to be stressed. A failed assurance without
   * a result stays without a tone, while its label reads 'Not verified'.
   */
  protected readonly tone = computed(() => {
    if (this.isVerified()) return 'passed';
    if (this.spec().assuranceStatus === 'partially_verified') return 'review';
    return this.spec().assuranceStatus === 'failed' && this.result() ? 'failed' : '';
  });
  /**
   * Groups without entries are dropped, so that no heading stands above an empty list: two
   * criteria, one path and no commands give two groups. The labels have to differ from each other,
   * as the template tracks the groups by them.
   */
  protected readonly contract = computed(() => {
    const contract = this.spec().completionContract;
    if (!contract) return [];
    return [
      { label: 'It is complete when', entries: contract.acceptanceCriteria },
      { label: 'Files', entries: contract.expectedPaths.map(({ path }) => path) },
      { label: 'Checked with', entries: contract.verificationCommands },
    ].filter(({ entries }) => entries.length > 0);
  });

  /**
   * Only a mandatory check can turn a line to 'failed': passed false with mandatory false gives
   * 'review'. For a check that passed, mandatory makes no difference.
   */
  protected toneOf({ passed, mandatory }: { passed: boolean; mandatory: boolean }): string {
    if (passed) return 'passed';
    return mandatory ? 'failed' : 'review';
  }
}
