import { Component, computed, input, output } from '@angular/core';

import { formatBytes } from '#shared/text/byte-size';

import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { prettyJson } from '../../../../kit/result/pretty-json';
import { CopyButtonComponent } from '../../../../kit/small/copy-button';
import type { TestOutcome } from './endpoint-tests';

/** What an endpoint answered when it was tried. */
@Component({
  selector: 'qx-test-outcome',
  imports: [CopyButtonComponent, IconButtonComponent],
  host: { role: 'status' },
  template: `
    <header>
      <span class="qx-badge" [class]="tone()">{{ line() }}</span>
      <span class="qx-hint">{{ size() }}</span>
      <button qxIconButton="x" label="Dismiss the test" small (click)="dismissed.emit()"></button>
    </header>
    @if (result(); as result) {
      <p class="qx-mono">{{ result.url }}</p>
      @if (result.headers.length > 0) {
        <details>
          <summary>Response headers ({{ result.headers.length }})</summary>
          <dl class="qx-mono">
            @for (header of result.headers; track $index) {
              <dt>{{ header.name }}</dt>
              <dd>{{ header.value }}</dd>
            }
          </dl>
        </details>
      }
      <details open>
        <summary>
          Response body
          @if (result.bodyTruncated) {
            <span class="qx-badge qx-tone-warning">truncated</span>
          }
        </summary>
        @if (body()) {
          <div>
            <pre class="qx-output">{{ body() }}</pre>
            <qx-copy-button [text]="body()" />
          </div>
        } @else {
          <p class="qx-hint">The response had no body.</p>
        }
      </details>
    } @else {
      <p class="error">{{ error() }}</p>
    }
  `,
  styles: `
    :host {
      display: grid;
      gap: var(--qx-space-2);
      padding: var(--qx-space-3);
      border: 1px solid var(--qx-border);
      border-radius: var(--qx-radius);
    }

    header {
      display: flex;
      align-items: center;
      gap: var(--qx-space-2);
    }

    header button {
      margin-inline-start: auto;
    }

    p,
    dd {
      overflow-wrap: anywhere;
    }

    summary {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      cursor: pointer;
    }

    dl {
      display: grid;
      grid-template-columns: max-content minmax(0, 1fr);
      gap: 0 var(--qx-space-4);
      margin: var(--qx-space-2) 0 0;
    }

    dt {
      color: var(--qx-text-muted);
    }

    dd {
      margin: 0;
    }

    details > div {
      position: relative;
      margin-top: var(--qx-space-2);
    }

    pre {
      max-height: 22rem;
    }

    qx-copy-button {
      position: absolute;
      top: var(--qx-space-1);
      right: var(--qx-space-3);
    }

    .error {
      color: var(--qx-danger);
    }
  `,
})
export class TestOutcomeComponent {
  readonly outcome = input.required<TestOutcome>();
  readonly dismissed = output();

  protected readonly result = computed(() => {
    const outcome = this.outcome();
    return 'result' in outcome ? outcome.result : undefined;
  });
  protected readonly error = computed(() => {
    const outcome = this.outcome();
    return 'error' in outcome ? outcome.error : '';
  });
  protected readonly line = computed(() => {
    const result = this.result();
    return result ? `${result.status} ${result.statusText}`.trim() : 'Request failed';
  });
  protected readonly size = computed(() => {
    const result = this.result();
    return result ? `${result.durationMs} ms · ${formatBytes(result.bodyBytes)}` : '';
  });
  protected readonly tone = computed(() => {
    const status = this.result()?.status ?? 500;
    if (status < 300) return 'qx-tone-success';
    return status < 400 ? 'qx-tone-info' : 'qx-tone-danger';
  });
  protected readonly body = computed(() => prettyJson(this.result()?.bodyPreview ?? ''));
}
