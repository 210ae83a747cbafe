import { Service, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';

import { failureText } from '../../../../../services/failure-text';
import { IpcClient } from '../../../../../services/ipc-client';
import { ToastService } from '../../../../../services/toast';
import { McpServers } from '../../mcp-servers';
import { LOCAL_ABILITIES, type LocalAbility, abilityRow, serverIdOf } from './local-abilities';

/** Switches abilities on and off, one at a time. It goes on when its panel is closed. */
@Service()
export class AbilitySwitch {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly servers = inject(McpServers);

  /** The ability that is being switched. */
  readonly busy = signal<string | undefined>(undefined);
  readonly rows = computed(() =>
    LOCAL_ABILITIES.map((ability) =>
      abilityRow(ability, this.servers.servers(), this.servers.statuses()),
    ),
  );

  async toggle(ability: LocalAbility, isOn: boolean): Promise<void> {
    const { id, name, command } = ability;
    if (this.busy() || !command) return;
    this.busy.set(id);
    await this.toasts.orTell(`${name} could not be turned ${isOn ? 'on' : 'off'}`, async () => {
      if (isOn) await this.turnOn(ability, command);
      else await this.ipc.invoke(IPC.mcp.remove, { id: serverIdOf(ability) });
    });
    await this.servers.load().catch(() => undefined);
    this.busy.set(undefined);
  }

  private async turnOn(ability: LocalAbility, command: string): Promise<void> {
    const folder = ability.needsFolder
      ? await this.ipc.invoke(IPC.task.selectFolder)
      : { path: undefined };
    if (!folder) return;
    await this.preparePackage(command);
    const { id } = await this.ipc.invoke(IPC.mcp.upsert, {
      id: serverIdOf(ability),
      name: ability.name,
      transport: 'stdio',
      command,
      enabled: true,
      arguments: folder.path ? [folder.path] : [],
    });
    try {
      await this.ipc.invoke(IPC.mcp.connect, { id });
    } catch (error) {
      // It stays on, and its row says what it lacks.
      this.toasts.error(`${ability.name} needs attention`, failureText(error, 'Try again.'));
      return;
    }
    this.toasts.success(
      `${ability.name} is on`,
      'It is available to the Assistant and to workflows straight away.',
    );
  }

  /** Without this, each start may download it. So a failure ends nothing. */
  private async preparePackage(command: string): Promise<void> {
    try {
      const { manageable, installed } = await this.ipc.invoke(IPC.mcp.packageStatus, { command });
      if (manageable && !installed) await this.ipc.invoke(IPC.mcp.packageInstall, { command });
    } catch {
      // Its start says what is wrong.
    }
  }
}
