import {
  Component,
  type ElementRef,
  Injector,
  booleanAttribute,
  computed,
  effect,
  inject,
  input,
  output,
  signal,
  untracked,
  viewChild,
} from '@angular/core';
import { outputFromObservable } from '@angular/core/rxjs-interop';

import { IPC } from '#shared/channels';
import type { ExtraHeader, ModelClassifications } from '#shared/records/provider';

import { IconComponent } from '../../../kit/icon/icon';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import { holdFocus } from './held-focus';
import { InstallProgressComponent } from './install-progress';
import { LocalRuntime, type RuntimeAddress } from './local-runtime';
import { ModelActions } from './model-actions';
import { ModelListComponent } from './model-list';
import { ModelListView } from './model-list-view';
import { ModelMeasurements } from './model-measurements';
import { ModelPulls } from './model-pulls';
import { RuntimeInstall } from './runtime-install';

/** While the user types an address, nothing is asked. */
const TYPING_PAUSE_MS = 400;

/** A runtime for local models: how to get it, and the models that it has and could have. */
@Component({
  selector: 'qx-ollama-setup-panel',
  imports: [IconComponent, InstallProgressComponent, ModelListComponent],
  providers: [LocalRuntime, ModelActions, ModelListView, ModelMeasurements, RuntimeInstall],
  templateUrl: './ollama-setup-panel.html',
  styleUrl: './ollama-setup-panel.css',
})
export class OllamaSetupPanelComponent {
  protected readonly runtime = inject(LocalRuntime);
  protected readonly install = inject(RuntimeInstall);
  protected readonly pulls = inject(ModelPulls);
  private readonly actions = inject(ModelActions);
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly injector = inject(Injector);

  /** Whether its surroundings say what it is. */
  readonly embedded = input(false, { transform: booleanAttribute });
  /** Empty for the runtime that is configured. None where no field beside the panel changes it. */
  readonly baseUrl = input<string>();
  readonly headers = input<readonly ExtraHeader[]>([]);
  /** What the agent's models are for, if the panel is to show it. */
  readonly classifications = input<ModelClassifications | null>(null);

  /** The tags of the installed models, whenever they have changed. */
  readonly installedModelsChanged = outputFromObservable(this.runtime.installedModels);
  /** A model was installed, and nobody has said yet what it is for. */
  readonly classificationRequested = outputFromObservable(this.actions.classificationRequests);
  /** The user wants to say what a model is for. */
  readonly classify = output<string>();

  protected readonly customTag = signal('');
  /** What is being installed that no card shows. */
  protected readonly unlistedPull = computed(() => {
    const isListed = this.runtime.catalog().some(({ tag }) => this.pulls.isPulling(tag));
    return isListed ? null : this.pulls.pullingTag();
  });

  private readonly setup = viewChild<ElementRef<HTMLElement>>('setup');
  private readonly custom = viewChild<ElementRef<HTMLElement>>('custom');
  /** By its text: an unchanged address may come in a new object. */
  private readonly address = computed(() =>
    JSON.stringify(toAddress(this.baseUrl() ?? '', this.headers())),
  );

  constructor() {
    let isFirst = true;
    effect((onCleanup) => {
      const address: RuntimeAddress = JSON.parse(this.address());
      untracked(() => this.runtime.connect(address));
      const timer = setTimeout(
        () => void this.runtime.checkHealth(),
        isFirst ? 0 : TYPING_PAUSE_MS,
      );
      isFirst = false;
      onCleanup(() => clearTimeout(timer));
    });
    // Where an installation begins or ends, buttons and fields take each other's place.
    effect(() => {
      this.install.running();
      this.unlistedPull();
      for (const part of [this.setup(), this.custom()]) {
        if (part) holdFocus(part.nativeElement, part.nativeElement, this.injector);
      }
    });
  }

  /** Resolves with whether a model to begin with is installed in the end. */
  installDefaultModel(): Promise<boolean> {
    return this.actions.installDefaultModel();
  }

  protected installCustomTag(event: Event): void {
    event.preventDefault();
    if (this.actions.installCustomTag(this.customTag())) this.customTag.set('');
  }

  protected async openDownloadPage(): Promise<void> {
    await this.toasts.orTell('The page did not open', () =>
      this.ipc.invoke(IPC.ollama.openDownloadPage),
    );
  }
}

/** A header that comes twice has its last value. */
function toAddress(baseUrl: string, headers: readonly ExtraHeader[]): RuntimeAddress {
  const named = headers.map(({ key, value }) => [key.trim(), value]).filter(([key]) => key);
  return {
    ...(baseUrl.trim() && { baseUrl: baseUrl.trim() }),
    ...(named.length > 0 && { headers: Object.fromEntries(named) }),
  };
}
