import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import { oneOf } from '#shared/one-of';
import type { MappingPreview } from '#shared/steps/data/mapping-preview';
import {
  DATA_MAPPING_MAX_RULES,
  type MappingRule,
  normalizeMappingRules,
  normalizeMappingSchema,
} from '#shared/steps/data/mapping-rules';
import { SEMANTIC_VERSION, type WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';

import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { EMPTY_RULE } from '../step-editors/mapping/mapping-list';
import { referenceTo } from '../variables/variable-group';
import {
  type MappingSettings,
  SCHEMA_MODES,
  type SchemaMode,
  nextPatch,
  releasesOf,
  withRelease,
} from './mapping-releases';
import type { MappingStudioResult } from './open-mapping-studio';
import { DEFAULT_SOURCE, sourceValueExpression } from './source-path';

const SAMPLE = JSON.stringify({ customer: { id: 'C-100', active: true } }, null, 2);
const CHANGED_MEANWHILE = 'The mapping changed while it was tested. Please try again.';

/** The mapping of one step while it is edited. The step itself changes when the dialog is done. */
@Injectable()
export class MappingDraft {
  private readonly ipc = inject(IpcClient);
  private readonly dialog = inject<DialogRef<MappingStudioResult>>(DialogRef);
  private readonly step = inject<WorkflowStep>(DIALOG_DATA);

  readonly rules = signal<readonly MappingRule[]>(
    normalizeMappingRules(this.step.inputs['mappings']),
  );
  readonly version = signal(plainText(this.step.inputs['mappingVersion']) || '1.0.0');
  readonly sourceExpression = signal(
    plainText(this.step.inputs['sourceExpression']) || DEFAULT_SOURCE,
  );
  readonly schemaMode = signal(oneOf(this.step.inputs['schemaMode'], SCHEMA_MODES, 'off'));
  readonly sourceSchema = signal(normalizeMappingSchema(this.step.inputs['sourceSchema']));
  readonly releases = signal(releasesOf(this.step.metadata['mappingReleases']));
  /** Stands for the data of a run. It is never stored. */
  readonly sourceSample = signal(SAMPLE);

  readonly preview = signal<MappingPreview | null>(null);
  readonly error = signal('');
  readonly loading = signal(false);
  readonly isFull = computed(() => this.rules().length >= DATA_MAPPING_MAX_RULES);

  private readonly settings = computed((): MappingSettings => ({
    rules: this.rules(),
    sourceExpression: this.sourceExpression(),
    sourceSchema: this.sourceSchema(),
    schemaMode: this.schemaMode(),
  }));

  /** With a value when a path of the source is given. */
  addRule(path?: string): void {
    if (this.isFull()) {
      this.error.set(`A mapping can contain at most ${DATA_MAPPING_MAX_RULES} targets.`);
      return;
    }
    const value = path === undefined ? '' : this.referenceTo(path);
    this.changeRules((rules) => [...rules, { ...EMPTY_RULE, value }]);
  }

  removeRule(index: number): void {
    this.changeRules((rules) => rules.toSpliced(index, 1));
  }

  setRule(index: number, changes: Partial<MappingRule>): void {
    this.changeRules((rules) =>
      rules.map((rule, at) => (at === index ? changedRule(rule, changes) : rule)),
    );
  }

  /** Gives the last rule the value that was found at a path, or a first one. */
  useSourcePath(path: string): void {
    const last = this.rules().length - 1;
    if (last < 0) this.addRule(path);
    else this.setRule(last, { value: this.referenceTo(path) });
  }

  setSourceExpression(text: string): void {
    this.sourceExpression.set(text);
    this.preview.set(null);
  }

  setSchemaMode(mode: SchemaMode): void {
    this.schemaMode.set(mode);
    this.preview.set(null);
  }

  setSourceSample(text: string): void {
    this.sourceSample.set(text);
    this.preview.set(null);
  }

  /** The version stays as it is while its release is checked. */
  bumpPatch(): void {
    if (!this.loading()) this.version.update(nextPatch);
  }

  /** From now on, the source is expected to look as it did in the preview. */
  pinSchema(): void {
    const preview = this.preview();
    if (!preview) return;
    this.sourceSchema.set(preview.inferredSourceSchema);
    this.schemaMode.update((mode) => (mode === 'off' ? 'warn' : mode));
  }

  /** Answers what it shows. A preview of what has changed since is neither shown nor answered. */
  async runPreview(): Promise<MappingPreview | undefined> {
    if (this.loading()) return undefined;
    this.error.set('');
    this.loading.set(true);
    const asked = this.settings();
    const sample = this.sourceSample();
    try {
      const { rules, ...source } = asked;
      const request = { mappings: rules, sourceSample: JSON.parse(sample), ...source };
      const preview = await this.ipc.invoke(IPC.workflow.mappingPreview, request);
      if (asked !== this.settings() || sample !== this.sourceSample()) {
        throw new Error(CHANGED_MEANWHILE);
      }
      this.preview.set(preview);
      return preview;
    } catch (failure) {
      this.error.set(failureText(failure, 'The mapping could not be tested.'));
      this.preview.set(null);
      return undefined;
    } finally {
      this.loading.set(false);
    }
  }

  /** Keeps the settings under their version and closes. A version never changes its meaning. */
  async saveRelease(): Promise<void> {
    if (this.loading()) return;
    const version = this.version();
    if (!SEMANTIC_VERSION.test(version)) {
      this.error.set('Mapping version must use Major.Minor.Patch.');
      return;
    }
    // The signature that comes back is that of the settings as they are then.
    const preview = await this.runPreview();
    if (!preview || preview.errors.length > 0) return;
    const { signature } = preview;
    const known = this.releases().find((release) => release.version === version);
    if (known && known.signature !== signature) {
      this.error.set(
        `Version ${version} already identifies different mapping rules. Increase the version first.`,
      );
      return;
    }
    if (!known) {
      const createdAt = new Date().toISOString();
      const release = { version, signature, ...this.settings(), createdAt };
      this.releases.update((releases) => withRelease(releases, release));
    }
    this.apply();
  }

  apply(): void {
    if (this.loading()) return;
    const { inputs, metadata } = this.step;
    const { rules: mappings, ...source } = this.settings();
    this.dialog.close({
      inputs: { ...inputs, mappings, mappingVersion: this.version(), ...source },
      metadata: { ...metadata, mappingReleases: this.releases() },
    });
  }

  private changeRules(change: (rules: readonly MappingRule[]) => readonly MappingRule[]): void {
    this.rules.update(change);
    this.preview.set(null);
  }

  private referenceTo(path: string): string {
    return referenceTo(sourceValueExpression(this.sourceExpression(), path));
  }
}

/** An emptied field leaves no default. As one, an empty text would not even be a number. */
function changedRule(rule: MappingRule, changes: Partial<MappingRule>): MappingRule {
  const changed = { ...rule, ...changes };
  const { defaultValue: _, ...withoutDefault } = changed;
  return changes.defaultValue === '' ? withoutDefault : changed;
}
