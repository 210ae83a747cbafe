/*
 * Lists the recorded audit events with a search and pages, below the row about copying them
 * elsewhere. The events are loaded once and kept; the search then works on them here, without
 * further requests. Data runs from the loaded events through the search filter into the pages, and
 * each step follows the one before it through signals.
 */
import { Component, computed, inject, signal } from '@angular/core';

import type { AuditEvent } from '#shared/audit-event';
import { IPC } from '#shared/channels';

import { IconComponent } from '../../../kit/icon/icon';
import { ListPages } from '../../../kit/list/list-pages';
import { PaginationComponent } from '../../../kit/pagination/pagination';
import { prettyJson } from '../../../kit/result/pretty-json';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import { SearchFieldComponent } from '../../../kit/small/search-field';
import { MomentPipe } from '../../../kit/time/moment';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { LoadedValue } from '../../../services/loaded-value';
import { AuditExportComponent } from './audit-export';

/**
 * The most events that one request asks for. The search sees only those, so an event beyond them
 * is not found.
 */
const MOST_EVENTS = 1000;

/** Everything that somebody may have to account for, and where it is copied to. */
@Component({
  selector: 'qx-audit-trail',
  imports: [
    AuditExportComponent,
    FieldErrorComponent,
    IconComponent,
    MomentPipe,
    PaginationComponent,
    SearchFieldComponent,
  ],
  templateUrl: './audit-trail.html',
  styleUrls: ['../settings-tab.css', './records.css'],
})
export class AuditTrailComponent {
  private readonly ipc = inject(IpcClient);

  private readonly events = new LoadedValue<readonly AuditEvent[]>([]);
  protected readonly loading = this.events.loading;
  protected readonly error = signal('');
  protected readonly search = signal('');
  protected readonly found = computed(() => {
    // Splits at any white space and drops empty pieces. An empty search leaves no words, and then
    // every event matches.
    const words = this.search().toLowerCase().split(/\s+/).filter(Boolean);
    return this.events.value().filter(({ action, actor, source, oldValue, newValue }) => {
      // Absent values join as empty text, so a search for "null" does not find them for that
      // reason.
      const text = [action, actor, source, oldValue, newValue].join(' ').toLowerCase();
      // All words must occur, in any order and any field: "anna delete" finds an event with the
      // actor Anna and a delete action.
      return words.every((word) => text.includes(word));
    });
  });
  /**
   * Takes the signal itself and not its value, so the pages can follow the search.
   */
  protected readonly pages = new ListPages(this.found, 8);
  protected readonly pretty = prettyJson;

  constructor() {
    void this.load();
  }

  protected async load(): Promise<void> {
    // Removes an earlier failure before trying again.
    this.error.set('');
    try {
      await this.events.load(() => this.ipc.invoke(IPC.audit.list, { limit: MOST_EVENTS }));
    } catch (error) {
      this.error.set(failureText(error, 'The audit trail could not be read.'));
    }
  }

  protected find(text: string): void {
    this.search.set(text);
    // Starts over at the first page, since the page shown before may not exist in a shorter
    // result.
    this.pages.goTo(1);
  }
}
