/*
 * Turns requests to install or uninstall a model into calls on the shared pull service, asking the
 * user first where files are deleted or memory seems too small. A tag is checked for its form,
 * looked up in the runtime's catalogue, and handed on with the runtime's current address. The pull
 * service calls back here once a model has come or gone. The catalogue is then reloaded, and after
 * an install a request to classify the model goes out. The pull service waits for that callback,
 * so code after an awaited install reads the new catalogue.
 */
import { DestroyRef, Injectable, inject } from '@angular/core';
import { Subject } from 'rxjs';

import {
  capabilitiesFromCatalogCategory,
  declaredCapabilitiesFromModelName,
} from '#shared/ai/model-capabilities';
import { canonicalOllamaTag } from '#shared/ai/model-names';
import { IPC } from '#shared/channels';
import { isValidModelName } from '#shared/providers';
import type { MachineMemory, OllamaCatalogModel } from '#shared/records/local-model';
import type { ModelCapability } from '#shared/records/provider';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import { LocalRuntime } from './local-runtime';
import { ModelPulls, type ModelChange } from './model-pulls';

/** A new model, and what it seems to be for. */
export interface ClassificationRequest {
  readonly model: string;
  readonly suggestions: readonly ModelCapability[];
}

/** What the user does with the models of a panel, with the questions that come before. */
@Injectable()
export class ModelActions {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirmation = inject(ConfirmService);
  private readonly runtime = inject(LocalRuntime);
  private readonly pulls = inject(ModelPulls);

  /** A model was installed: somebody should say what it is for. */
  readonly classificationRequests = new Subject<ClassificationRequest>();

  constructor() {
    // `follow` returns the function that ends the subscription. The pull service outlives the
    // panel, so without this it would go on calling an instance whose panel is gone.
    inject(DestroyRef).onDestroy(this.pulls.follow((change) => this.takeIn(change)));
  }

  async install(tag: string): Promise<void> {
    // `pull` makes the same check again, because another install can begin while the question
    // below is open.
    if (this.pulls.pullingTag() !== null) return;
    if (!isValidModelName(tag)) {
      const examples = 'Use an Ollama model tag such as gemma2:2b or qwen2.5-coder:7b.';
      this.toasts.error('Invalid model tag', examples);
      return;
    }
    const entry = this.find(tag);
    // A tag that the catalogue does not list passes without this question, as does a model that is
    // already installed.
    if (entry && !entry.isInstalled && entry.compatibilityRating === 'exceeds_ram') {
      if (!(await this.confirmSize(entry.name, entry.minRamGb, this.runtime.memory()))) return;
    }
    // The address is read after the question, so it is the one in use when the download begins.
    await this.pulls.pull(tag, this.runtime.address());
  }

  /** Installs a model that the catalogue may not have. Answers false for what can be no tag. */
  installCustomTag(text: string): boolean {
    const tag = text.trim();
    if (!isValidModelName(tag)) {
      const examples = 'Use an Ollama tag such as gemma2:2b or qwen2.5-coder:7b.';
      this.toasts.error('Invalid model tag', examples);
      return false;
    }
    // Not awaited: the true below says only that the text has the form of a tag. The user may
    // still refuse, or the download fail.
    void this.installIfItFits(tag);
    return true;
  }

  async uninstall(entry: OllamaCatalogModel): Promise<void> {
    // Refuses during an install too, not just during another uninstall.
    if (this.pulls.isBusy()) return;
    const confirmed = await this.confirmation.confirm({
      title: `Uninstall "${entry.name}"?`,
      message: 'This deletes the local model files from disk. You can reinstall it anytime.',
      confirmText: 'Uninstall',
      danger: true,
      icon: 'trash',
    });
    if (confirmed) await this.pulls.uninstall(entry, this.runtime.address());
  }

  /** Resolves with whether the machine has a model to begin with. */
  async installDefaultModel(): Promise<boolean> {
    // The health is read again after the check, since the check leaves its result in the signal.
    if (!this.runtime.health()?.reachable) await this.runtime.checkHealth();
    if (!this.runtime.health()?.reachable) return false;
    if (this.runtime.catalog().length === 0) await this.runtime.loadCatalog();
    const catalog = this.runtime.catalog();
    // A model marked as default wins. Otherwise the first tag that begins with gemma in upper or
    // lower case is taken, such as gemma2:2b.
    const entry =
      catalog.find(({ isDefault }) => isDefault) ?? catalog.find(({ tag }) => /^gemma/i.test(tag));
    if (!entry) return false;
    if (!entry.isInstalled) await this.install(entry.tag);
    // `install` ends the same way after success, refusal or failure, and `entry` is from the old
    // catalogue. Only a fresh lookup tells whether the model is there.
    return this.find(entry.tag)?.isInstalled === true;
  }

  private async installIfItFits(tag: string): Promise<void> {
    // A failed estimate becomes undefined and does not stop the install; there is just no question
    // about memory here.
    const estimate = await this.ipc
      .invoke(IPC.ollama.estimateCustomTag, { tag })
      .catch(() => undefined);
    // Without a figure for the RAM needed the question could not be worded, so null skips it. The
    // estimate also supplies the machine's memory for the text.
    if (estimate?.compatibilityRating === 'exceeds_ram' && estimate.minRamGb !== null) {
      if (!(await this.confirmSize(tag, estimate.minRamGb, estimate))) return;
    }
    await this.install(tag);
  }

  private confirmSize(
    name: string,
    minRamGb: number,
    memory: Partial<MachineMemory>,
  ): Promise<boolean> {
    return this.confirmation.confirm({
      title: `"${name}" likely won't run on this machine`,
      message: describeShortage(minRamGb, memory),
      confirmText: 'Install anyway',
      danger: true,
      icon: 'alert',
    });
  }

  private async takeIn({ tag, address, installed }: ModelChange): Promise<void> {
    // Downloads are shared between panels and go on when the address changes, so a change may
    // belong to another runtime. Only the base URL counts: different headers still mean the same
    // runtime.
    if (address.baseUrl !== this.runtime.address().baseUrl) return;
    // The reload comes before the lookup, so that `find` sees the new model. It also runs after an
    // uninstall, which needs nothing more.
    await this.runtime.reloadCatalog();
    if (!installed) return;
    const entry = this.find(tag);
    // The set drops a capability that both the category and the name suggest.
    const suggestions = new Set([
      ...capabilitiesFromCatalogCategory(entry?.category ?? ''),
      ...declaredCapabilitiesFromModelName(tag),
    ]);
    // The catalogue may know the same model by a shorter name.
    this.classificationRequests.next({ model: entry?.tag ?? tag, suggestions: [...suggestions] });
  }

  /**
   * Both sides are brought to canonical form, so two spellings of one tag find the same entry.
   */
  private find(tag: string): OllamaCatalogModel | undefined {
    const wanted = canonicalOllamaTag(tag);
    return this.runtime.catalog().find((entry) => canonicalOllamaTag(entry.tag) === wanted);
  }
}

/** What the model needs, and what there is. */
export function describeShortage(
  minRamGb: number,
  { systemRamGb: ram, vramGb: vram }: Partial<MachineMemory>,
): string {
  // 16 GB of RAM with 8 GB of VRAM is told as 24 GB combined. With VRAM null, missing or 0 only
  // the RAM is named. Without a RAM figure the general wording is used, even if the VRAM is known.
  const available =
    ram && vram
      ? `but this machine has about ${ram} GB of RAM and about ${vram} GB of GPU VRAM (${ram + vram} GB combined)`
      : ram
        ? `but this machine has about ${ram} GB total`
        : 'which likely exceeds what this machine has available';
  return `This model needs about ${minRamGb} GB of RAM to run, ${available}. It will most likely fail to load or crash mid-response. Install anyway?`;
}
