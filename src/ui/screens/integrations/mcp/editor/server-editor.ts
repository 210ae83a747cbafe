/*
 * Binds the form of one MCP server to its draft and to the state of its npm package. Both are
 * provided by the component, so each opened editor has its own pair, which ends with it. A typed
 * command goes to the draft and to the package state together. Saving is left to the draft, and
 * the component then leads the user to the first faulty field.
 */
import { Component, ElementRef, Injector, afterNextRender, inject, signal } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { CopyButtonComponent } from '../../../../kit/small/copy-button';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { PackageState } from './package-state';
import { ServerDraft } from './server-draft';

/**
 * The two transports on offer, which decide whether the draft asks for an address or a command.
 */
const PLACES = [
  {
    transport: 'streamable-http',
    label: 'Remote runtime',
    hint: 'HTTPS endpoint',
    icon: 'globe',
  },
  {
    transport: 'stdio',
    label: 'Local runtime',
    hint: 'Command on this computer',
    icon: 'monitor',
  },
] as const;

/** Offered while there is no command. */
const COMMAND_EXAMPLES = [
  { label: 'Memory', command: 'npx -y @modelcontextprotocol/server-memory' },
];

/** Adds or changes one MCP server. Closes with it once it is saved. */
@Component({
  selector: 'qx-mcp-server-editor',
  imports: [CopyButtonComponent, FieldErrorComponent, IconButtonComponent, IconComponent],
  providers: [PackageState, ServerDraft],
  host: {
    class: 'qx-dialog',
    '(keydown.control.enter)': 'save()',
    '(keydown.meta.enter)': 'save()',
  },
  templateUrl: './server-editor.html',
  styleUrl: './server-editor.css',
})
export class McpServerEditorComponent {
  protected readonly draft = inject(ServerDraft);
  protected readonly npmPackage = inject(PackageState);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);

  protected readonly places = PLACES;
  protected readonly examples = COMMAND_EXAMPLES;
  /**
   * Starts from whether the saved server uses such settings, and is a signal of its own from then
   * on. It reads the draft, so it has to be declared after it.
   */
  protected readonly showsAdvanced = signal(this.draft.hasAdvancedSettings);

  constructor() {
    // No pause here, as nobody is typing yet: the package of an existing server is looked up right
    // away. For a new server the command is empty and nothing is asked.
    this.npmPackage.follow(this.draft.form().command, 0);
  }

  /**
   * The way to change the command, because setting it on the draft alone would leave the package
   * status describing the previous one.
   */
  protected setCommand(command: string): void {
    this.draft.set({ command });
    this.npmPackage.follow(command);
  }

  protected save(): void {
    // Runs up to its first wait before returning, so the errors are already switched on when the
    // next line checks the form.
    void this.draft.save();
    if (this.draft.isValid()) return;
    const lead = () =>
      this.host.querySelector<HTMLInputElement>('input[aria-invalid="true"]')?.focus();
    // The faulty inputs are marked during the next render, so searching now could find none. The
    // injector is passed because this runs from an event, outside an injection context.
    afterNextRender(lead, { injector: this.injector });
  }
}
