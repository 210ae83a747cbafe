/*
 * Offers the kinds of agent as cards and passes the choice to the injected AgentEditor, which
 * holds all state of the step. Each card is an entry of one constant list, and a click runs the
 * entry's own callback. Both the close button in the header and the Cancel button in the footer
 * call cancelForm on the same editor.
 */
import { Component, inject } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { moveFocus } from '../../../kit/menu/arrow-keys';
import { AgentEditor } from './agent-editor';

/** The first step to a new agent: where its models run. */
@Component({
  selector: 'qx-type-choice',
  imports: [IconButtonComponent, IconComponent],
  template: `
    <header class="qx-dialog-header">
      <div>
        <h2>Choose Agent Type</h2>
        <p>
          Select how this Agent runs: managed locally through Ollama, pointed at a local server you
          already have running, or connected to a remote AI service.
        </p>
      </div>
      <button qxIconButton="x" label="Close" (click)="editor.cancelForm()"></button>
    </header>
    <div class="types" (keydown)="moveFocus($event)">
      @for (type of types; track type.title) {
        <button type="button" class="qx-card" [class.first-step]="$first" (click)="type.choose()">
          <span class="qx-symbol"><qx-icon [name]="type.icon" [size]="20" /></span>
          <span class="text">
            <strong>{{ type.title }}</strong>
            <span>{{ type.text }}</span>
          </span>
          <span class="action">{{ type.action }}<qx-icon name="chevron-right" [size]="14" /></span>
        </button>
      }
    </div>
    <footer class="qx-dialog-footer">
      <button type="button" class="qx-button qx-button-ghost" (click)="editor.cancelForm()">
        Cancel
      </button>
    </footer>
  `,
  styles: `
    .types {
      display: grid;
      gap: var(--qx-space-2);
      padding: var(--qx-space-1) var(--qx-space-5) var(--qx-space-5);
    }

    .qx-card {
      display: flex;
      align-items: center;
      gap: var(--qx-space-4);
    }

    .qx-symbol {
      width: 2.25rem;
      height: 2.25rem;
    }

    .text {
      display: grid;
      flex: 1;
      gap: 0.125rem;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    strong {
      color: var(--qx-text);
      font-size: var(--qx-type-body);
      font-weight: 600;
    }

    .action {
      display: inline-flex;
      flex: none;
      align-items: center;
      gap: var(--qx-space-1);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      font-weight: 500;
    }

    .qx-card:is(:hover, :focus-visible) .action {
      color: var(--qx-accent);
    }
  `,
})
export class TypeChoiceComponent {
  /**
   * Also read by the callbacks in the list of types, which look it up at the time of the click and
   * not when the list is built.
   */
  protected readonly editor = inject(AgentEditor);
  /**
   * Exposed for the keydown handler on the container of the cards. Key events bubble up from the
   * focused card, so one handler there serves them all.
   */
  protected readonly moveFocus = moveFocus;

  /**
   * The order counts: the first entry gets the first-step class. Titles must stay distinct,
   * because the loop tracks the cards by them. The constant assertion keeps each icon a literal
   * such as 'monitor' instead of a plain string, so the compiler can check it against the names an
   * icon accepts.
   */
  protected readonly types = [
    {
      title: 'Local Agent (Ollama)',
      text: 'Browse, install, and run open models through Ollama — full privacy, zero API costs, and offline capability, with Orvane managing setup for you.',
      action: 'Select Local',
      icon: 'monitor',
      // An arrow function keeps this bound to the component, though the template calls it as a
      // method of the entry.
      choose: () => this.editor.selectAgentType('local'),
    },
    {
      title: 'Other Local Server',
      text: 'Already running llama.cpp, LM Studio, text-generation-webui, or vLLM? Point Orvane at it — the standard way to run open-weight Hugging Face models yourself.',
      action: 'Select Other Local',
      icon: 'terminal',
      // Has a method of its own on the editor, where the other two cards share selectAgentType and
      // differ only in the argument.
      choose: () => this.editor.selectOtherLocalServer(),
    },
    {
      title: 'Remote Agent',
      text: 'Connect to external or remotely hosted AI providers (Ollama, OpenAI, Anthropic, Gemini, Groq) via API endpoints and keys.',
      action: 'Select Remote',
      icon: 'cloud',
      // The value 'remote' is also what the purpose tab compares the draft's agent type with to
      // pick its cloud icon.
      choose: () => this.editor.selectAgentType('remote'),
    },
  ] as const;
}
