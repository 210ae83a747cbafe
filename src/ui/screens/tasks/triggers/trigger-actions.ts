/*
 * Carries out what the list, its menu and the delivery panel offer, and tells the user how it
 * went. Adding and editing go through dialogs that save by a callback. Most other changes go
 * through `work`, which keeps one run per key, hands failures to the toasts under a given title
 * and refreshes the view. Actions that cannot be undone ask first, before `work` marks anything as
 * busy. Webhooks and mailboxes have separate channels, so the kind of the row decides where a call
 * goes.
 */
import { Injectable, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ConnectorWebhookTemplate } from '#shared/records/connector-package';
import type { PublishedTrigger, WebhookDelivery } from '#shared/records/webhook';
import { stableJson } from '#shared/workflow/stable-json';

import type { RecordAction, RecordActions } from '../../../kit/collection/record-actions';
import { ConfirmService } from '../../../kit/confirm/confirm';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import { PublicAccess } from './access/public-access';
import type { TriggerResult } from './editor/trigger-form';
import { TriggerListView } from './list/trigger-list-view';
import type { MailboxRow, TriggerRow, WebhookRow } from './list/trigger-row';
import { TriggerDialogs } from './trigger-dialogs';
import { TriggerStore } from './trigger-store';

/** Everything that the user can do with triggers and their deliveries. */
@Injectable()
export class TriggerActions implements RecordActions<TriggerRow> {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirm = inject(ConfirmService);
  private readonly dialogs = inject(TriggerDialogs);
  private readonly store = inject(TriggerStore);
  private readonly view = inject(TriggerListView);
  private readonly access = inject(PublicAccess);

  /**
   * Holds row keys, ids of deliveries and the fixed key "activity" side by side.
   */
  private readonly working = signal<ReadonlySet<string>>(new Set());

  /** Whether something is being done with the trigger or the delivery of this key. */
  isBusy(key: string): boolean {
    return this.working().has(key);
  }

  async add(): Promise<void> {
    // Filled by the save callback. The dialog's result tells what was entered, while connecting
    // needs the stored record with its id.
    let created: PublishedTrigger | undefined;
    const result = await this.dialogs.edit({
      endpointPublic: this.access.isPublic(),
      setUpAccess: () => this.showAccess(),
      save: async (entered) => {
        created = await this.create(entered);
      },
    });
    // Without a result the dialog was left without saving, and nothing is to be refreshed or told.
    if (!result) return;
    // Comes before connecting, because `connect` looks the new trigger up in the store.
    await this.view.refresh();
    // The new trigger is what counts now.
    this.access.isOpen.set(false);
    // Only a webhook leaves a record here. A mailbox needs no connecting, so its path ends with
    // the hint to test it.
    if (!created) {
      this.toasts.success('Trigger Created', 'Use Test to verify the mailbox connection.');
      return;
    }
    this.toasts.success('Trigger Created', 'Now connect it to the provider.');
    await this.connect(created, result.kind === 'webhook' ? result.template : undefined);
  }

  /**
   * Opens the editor with the record of the row, and saves to the channel of the kind that the
   * form gives back, under the id of the row.
   */
  async open(row: TriggerRow): Promise<void> {
    const result = await this.dialogs.edit({
      endpointPublic: this.access.isPublic(),
      ...(row.kind === 'email' ? { email: row.email } : { webhook: row.webhook }),
      save: ({ kind, input }) =>
        kind === 'email'
          ? this.ipc.invoke(IPC.emailTrigger.update, { id: row.id, patch: input })
          : this.ipc.invoke(IPC.webhook.update, { id: row.id, patch: input }),
    });
    if (result) await this.view.refresh();
  }

  menuItems(row: TriggerRow): readonly RecordAction[] {
    // Simulating and rotating depend on a URL that is called, which a mailbox does not have, so it
    // gets only Edit and Delete.
    const own: RecordAction[] =
      row.kind === 'email'
        ? []
        : [
            {
              id: 'simulate',
              label: 'Simulate',
              icon: 'terminal',
              hint: 'Write an event yourself, and see what it does',
              run: () => this.simulate(row.webhook),
            },
            {
              id: 'rotate',
              label: 'Rotate secret',
              icon: 'key',
              hint: 'Gives the trigger a new URL',
              run: () => this.rotate(row),
            },
          ];
    return [
      { id: 'edit', label: 'Edit', icon: 'edit', keys: 'Enter', run: () => this.open(row) },
      ...own,
      {
        id: 'delete',
        label: 'Delete',
        icon: 'trash',
        keys: 'Delete',
        danger: true,
        startsGroup: true,
        run: () => this.remove(row),
      },
    ];
  }

  /** Triggers are deleted one by one. */
  removeSelected(): void {}

  /** Shows how to connect the service, as its connector says when the trigger was made from one. */
  async connect(
    trigger: PublishedTrigger,
    template?: Pick<ConnectorWebhookTemplate, 'signature' | 'connectorName'>,
  ): Promise<void> {
    // A trigger just made from a connector brings its template along. For any other the template
    // is looked up again; without one the dialog falls back to the guide of the provider.
    const origin = template ?? (await this.templateOf(trigger));
    await this.dialogs.connect({
      trigger: this.store.webhooks().find(({ id }) => id === trigger.id) ?? trigger,
      mode: this.access.info()?.mode ?? 'local',
      connectorSignature: origin?.signature,
      connectorName: origin?.connectorName,
    });
    await this.view.refresh();
  }

  /**
   * Called without a trigger, it takes the first webhook of the store, and warns if there is none.
   */
  async simulate(trigger = this.store.webhooks()[0]): Promise<void> {
    if (!trigger) {
      this.toasts.warning(
        'No Triggers Available',
        'Create a webhook trigger first to run simulations.',
      );
      return;
    }
    // All webhooks go along, so that the user can switch to another one inside the dialog.
    await this.dialogs.simulate(trigger, this.store.webhooks());
    await this.view.refresh();
  }

  /** A webhook gets a sample message, which starts a real task; a mailbox is only looked into. */
  test(row: TriggerRow): Promise<void> {
    return this.work(row.key, 'Test Failed', async () => {
      if (row.kind === 'email') {
        // A refused connection comes back as an answer with `ok` false, not as an error, and so is
        // told here. Only a call that throws is told as "Test Failed".
        const { ok, message } = await this.ipc.invoke(IPC.emailTrigger.test, { id: row.id });
        if (ok) this.toasts.success('Connection OK', message);
        else this.toasts.error('Connection Failed', message);
        return;
      }
      const { created, taskName, reason } = await this.ipc.invoke(IPC.webhook.test, { id: row.id });
      if (created) this.toasts.success('Test Fired', `Task "${taskName}" was created.`);
      else this.toasts.warning('Test Did Not Create a Task', reason || 'No actionable content.');
    });
  }

  /**
   * Looks into the mailbox at once and chooses one message for the outcome.
   */
  pollNow(row: MailboxRow): Promise<void> {
    return this.work(row.key, 'Mailbox Check Failed', async () => {
      const { fired } = await this.ipc.invoke(IPC.emailTrigger.pollNow, { id: row.id });
      // The error of this check is read from the store, so the store has to be refreshed first.
      // Otherwise an error from an earlier check could be told.
      await this.view.refresh();
      // The trigger may be gone after the refresh; the empty object then gives no error instead of
      // throwing.
      const { lastError } = this.store.emails().find(({ id }) => id === row.id) ?? {};
      // Started tasks come first: with 2 fired and an error stored, the user hears of the 2 tasks.
      // Only when none was started does the error count, and after it whether the trigger is on at
      // all.
      if (fired > 0) {
        this.toasts.success('Mailbox Checked', `Started ${fired} task(s) from new email(s).`);
      } else if (lastError) this.toasts.error('Mailbox Check Failed', lastError);
      else if (row.enabled) this.toasts.info('Mailbox Checked', 'No new matching emails.');
      else this.toasts.info('Mailbox Not Checked', 'Switch the trigger on first.');
    });
  }

  toggle(row: TriggerRow): Promise<void> {
    return this.work(row.key, 'Trigger Not Updated', async () => {
      // The new state is the opposite of what the row shows: a row with `enabled` true sends
      // false.
      const change = { id: row.id, patch: { enabled: !row.enabled } };
      if (row.kind === 'email') await this.ipc.invoke(IPC.emailTrigger.update, change);
      else await this.ipc.invoke(IPC.webhook.update, change);
      // The row still holds the state from before the change, so true means that the trigger has
      // just been switched off.
      if (row.enabled) {
        this.toasts.info('Trigger Disabled', 'It keeps its settings but will not run.');
        return;
      }
      const next = row.kind === 'email' ? 'Polling resumed.' : 'Incoming requests will run it.';
      this.toasts.success('Trigger Enabled', next);
    });
  }

  /**
   * The id of the delivery is the busy key here, so several deliveries of one trigger can be
   * retried side by side.
   */
  async retryDelivery({ id }: WebhookDelivery): Promise<void> {
    await this.work(id, 'Retry Failed', async () => {
      const answer = await this.ipc.invoke(IPC.webhook.retryDelivery, { deliveryId: id });
      if (answer.created) {
        this.toasts.success('Delivery Retried', `Task "${answer.taskName}" was created.`);
        return;
      }
      this.toasts.warning(
        'Retry Did Not Complete',
        answer.reason || 'The delivery remains in the dead-letter queue.',
      );
    });
  }

  async clearActivity(): Promise<void> {
    const isSure = await this.confirm.confirm({
      title: 'Clear webhook activity?',
      message:
        'Delivery metadata and pending dead-letter payloads will be removed. Triggers are not affected.',
      confirmText: 'Clear activity',
      danger: true,
    });
    if (!isSure) return;
    // Clearing concerns no single row, so it has a key of its own and leaves the rows usable.
    await this.work('activity', 'Activity Not Cleared', async () => {
      await this.ipc.invoke(IPC.webhook.clearDeliveries, {});
      this.toasts.success('Activity Cleared', 'Webhook delivery history was removed.');
    });
  }

  /**
   * Asks first, because the old URL stops working as soon as the secret is replaced. The new URL
   * reaches the list with the refresh that `work` does at the end.
   */
  private async rotate(row: WebhookRow): Promise<void> {
    const isSure = await this.confirm.confirm({
      title: 'Rotate secret?',
      message:
        'The current URL will stop working immediately. Update your provider with the new URL afterwards.',
      confirmText: 'Rotate',
    });
    if (!isSure) return;
    await this.work(row.key, 'Secret Not Rotated', async () => {
      await this.ipc.invoke(IPC.webhook.rotate, { id: row.id });
      this.toasts.success('Secret Rotated', 'Copy the new URL and update the provider.');
    });
  }

  private async remove(row: TriggerRow): Promise<void> {
    const isSure = await this.confirm.confirm({
      title: 'Delete trigger?',
      message:
        row.kind === 'email'
          ? `"${row.name}" will stop polling ${row.target}.`
          : `"${row.name}" will be removed and its URL will stop working.`,
      confirmText: 'Delete',
      danger: true,
    });
    if (!isSure) return;
    await this.work(row.key, 'Trigger Not Deleted', async () => {
      // Ids are unique only within a kind, so the channel has to match the row or another trigger
      // could be meant.
      const channel = row.kind === 'email' ? IPC.emailTrigger.remove : IPC.webhook.remove;
      await this.ipc.invoke(channel, { id: row.id });
      this.toasts.success('Trigger Deleted', `"${row.name}" was removed.`);
    });
  }

  /** The trigger has kept where the connector finds the message, and that alone. */
  private async templateOf({
    name,
    payloadPaths,
  }: PublishedTrigger): Promise<ConnectorWebhookTemplate | undefined> {
    // Without stored paths there is nothing to compare with the connectors, and no call is made.
    if (!payloadPaths) return undefined;
    // If the templates cannot be read, none matches and the result is undefined, so connecting
    // still goes on.
    const templates = await this.ipc.invoke(IPC.webhook.connectorTemplates).catch(() => []);
    const paths = stableJson(payloadPaths);
    const alike = templates.filter((each) => stableJson(each.payloadPaths) === paths);
    // Several connectors can have the same paths, and then the name decides: of "Shop" and "Desk",
    // a trigger named "Desk inbox" gets "Desk". If no connector name occurs in it, the first match
    // is taken. Upper and lower case count.
    return alike.find(({ connectorName }) => name.includes(connectorName)) ?? alike[0];
  }

  /** Undefined for a mailbox. */
  private async create({ kind, input }: TriggerResult): Promise<PublishedTrigger | undefined> {
    // The stored webhook is returned because `add` connects it next. For a mailbox the undefined
    // result tells `add` that there is nothing to connect.
    if (kind === 'webhook') return this.ipc.invoke(IPC.webhook.create, input);
    await this.ipc.invoke(IPC.emailTrigger.create, input);
    return undefined;
  }

  private showAccess(): void {
    this.access.isOpen.set(true);
    // Waits a turn, so that Angular can render the opened panel before it is looked up. If it is
    // not there even then, nothing is scrolled.
    setTimeout(() => {
      const isCalm = matchMedia('(prefers-reduced-motion: reduce)').matches;
      document
        .getElementById('tg-delivery-panel')
        ?.scrollIntoView({ block: 'nearest', behavior: isCalm ? 'auto' : 'smooth' });
    });
  }

  /** Once at a time for each key: a second click would start a second run. */
  private async work(key: string, failure: string, act: () => Promise<void>): Promise<void> {
    // No await stands between this check and the next line, so two quick clicks cannot both get
    // through.
    if (this.isBusy(key)) return;
    // A copy, because changing the set in place would not tell the readers of the signal.
    this.working.update((keys) => new Set(keys).add(key));
    await this.toasts.orTell(failure, act);
    // The key stays busy until the list is fresh, so that a toggle, for one, is not offered again
    // on the old state of the row.
    await this.view.refresh();
    // Starts from the set as it is now. If B began while A was running, the end of A removes A
    // alone and B stays busy.
    this.working.update((keys) => new Set([...keys].filter((other) => other !== key)));
  }
}
