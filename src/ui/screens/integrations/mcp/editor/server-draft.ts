/*
 * Holds the server being edited as a form of plain texts and saves it over IPC. The stored record
 * is spread into the form when the draft is created, edits are merged in through set, and saving
 * turns the texts back into lists and nulls. Faults are worked out from the form as it stands, but
 * are shown from the first attempt to save onwards. Before it replaces an existing server, saving
 * compares the stored record with the one the dialog was opened with. The dialog closes with the
 * saved server, or with null when the user leaves.
 */
import { DialogRef, DIALOG_DATA } from '@angular/cdk/dialog';
import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { InputOf } from '#shared/commands/commands';
import type { McpServerConfig, McpServerInput } from '#shared/records/mcp-server';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { mayReplace } from '../../../../services/editing/store-edits';
import { IpcClient } from '../../../../services/ipc-client';
import { ToastService } from '../../../../services/toast';

/** The server as the form shows it: nothing is absent, and lists are one text. */
interface ServerForm extends McpServerInput {
  readonly transport: McpServerConfig['transport'];
  readonly command: string;
  readonly endpointUrl: string;
  readonly oauthClientId: string;
  readonly scopesText: string;
  readonly toolsText: string;
  readonly environmentsText: string;
  readonly durableTasksEnabled: boolean;
  readonly enabled: boolean;
}

type FieldErrors = { readonly [Field in 'name' | 'command' | 'endpointUrl']?: string };

/** The server in the editor, as long as the dialog is open. */
@Injectable()
export class ServerDraft {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirmations = inject(ConfirmService);
  private readonly window = inject<DialogRef<McpServerConfig | null>>(DialogRef);

  readonly saved = inject<McpServerConfig | null>(DIALOG_DATA, { optional: true });
  /**
   * Filled once from the saved server. That record itself stays untouched, because it is later
   * compared with what is stored.
   */
  readonly form = signal(formOf(this.saved));
  readonly saving = signal(false);
  readonly showErrors = signal(false);

  /**
   * Empty until a save has been tried, so a new form does not greet the user with complaints.
   * After that it follows each change of the form.
   */
  readonly errors = computed((): FieldErrors => (this.showErrors() ? faultsOf(this.form()) : {}));
  /**
   * Looks at the faults directly and not at errors, which would also be empty before the first
   * attempt.
   */
  readonly isValid = computed(() => Object.keys(faultsOf(this.form())).length === 0);
  /** Whether anything differs from what usually fits. */
  readonly hasAdvancedSettings = ADVANCED.some((field) => this.form()[field]);

  set(change: Partial<ServerForm>): void {
    this.form.update((form) => ({ ...form, ...change }));
  }

  async save(): Promise<void> {
    // Must come before the check, so that a refused save makes its reasons visible.
    this.showErrors.set(true);
    if (!this.isValid() || this.saving()) return;
    await this.toasts.once(this.saving, 'Runtime not saved', async () => {
      // A refusal ends the work before the upsert, and the dialog stays open with the edits in it.
      if (!(await this.mayReplaceStored())) return;
      const server = await this.ipc.invoke(IPC.mcp.upsert, payloadOf(this.form()));
      this.toasts.success('Runtime saved');
      this.window.close(server);
    });
  }

  /** Another window may have stored something else since the server was listed here. */
  private async mayReplaceStored(): Promise<boolean> {
    const { saved } = this;
    if (!saved) return true;
    const now = (await this.ipc.invoke(IPC.mcp.list)).find(({ id }) => id === saved.id);
    // If the server has been removed elsewhere or is unchanged, there is nothing to overwrite and
    // saving goes on. The comparison is by JSON text, so a different order of keys also counts as
    // a change.
    if (!now || JSON.stringify(now) === JSON.stringify(saved)) return true;
    return mayReplace(this.confirmations, now.name);
  }

  close(): void {
    this.window.close(null);
  }
}

/**
 * The form fields whose non-empty or true value makes the advanced settings count as in use.
 */
const ADVANCED = [
  'oauthClientId',
  'scopesText',
  'toolsText',
  'environmentsText',
  'durableTasksEnabled',
] as const;

/**
 * Order matters: the defaults come first, the stored server overrides them, and the texts come
 * last. An allowedTools of ["read", "write"] becomes "read, write", and a missing address becomes
 * an empty text.
 */
function formOf(server: McpServerConfig | null): ServerForm {
  const { oauthScopes = [], allowedTools = [], allowedEnvironments = [] } = server ?? {};
  return {
    name: '',
    transport: 'stdio',
    command: '',
    enabled: true,
    durableTasksEnabled: false,
    ...server,
    endpointUrl: server?.endpointUrl ?? '',
    oauthClientId: server?.oauthClientId ?? '',
    scopesText: oauthScopes.join(', '),
    toolsText: allowedTools.join(', '),
    environmentsText: allowedEnvironments.join(', '),
  };
}

/** What the form does not show, such as arguments and variables, stays as it is. */
function payloadOf(form: ServerForm): InputOf<typeof IPC.mcp.upsert> {
  // Takes out the three texts, which are not part of the record, and the two fields that are null
  // when blank. The rest, including an id if there is one, passes through.
  const { scopesText, toolsText, environmentsText, endpointUrl, oauthClientId, ...fields } = form;
  return {
    ...fields,
    name: fields.name.trim(),
    arguments: [...(fields.arguments ?? [])],
    endpointUrl: endpointUrl.trim() || null,
    oauthClientId: oauthClientId.trim() || null,
    oauthScopes: itemsOf(scopesText),
    allowedTools: itemsOf(toolsText),
    allowedEnvironments: itemsOf(environmentsText),
  };
}

/**
 * Turns "read, write,," into ["read", "write"]: blanks are trimmed and empty pieces dropped. An
 * empty text gives an empty list. Duplicates stay.
 */
const itemsOf = (text: string): string[] =>
  text
    .split(',')
    .map((item) => item.trim())
    .filter(Boolean);

/**
 * Which of command and address is required depends on the transport: stdio needs a command, the
 * others an address. The field that does not apply is not checked.
 */
function faultsOf({ name, transport, command, endpointUrl }: ServerForm): FieldErrors {
  const isLocal = transport === 'stdio';
  return {
    ...(!name.trim() && { name: 'Give it a name.' }),
    ...(isLocal && !command.trim() && { command: 'Enter the command that starts it.' }),
    ...(!isLocal && !endpointUrl.trim() && { endpointUrl: 'Enter the address it answers on.' }),
  };
}
