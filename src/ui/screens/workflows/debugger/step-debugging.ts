/*
 * Holds the state of one debugger dialog: the fixtures by step, the texts being edited, the past
 * runs and the last preview. initialize loads the fixtures and then selects the step to begin
 * with; afterwards the user's actions read the texts, send requests to the main process over IPC
 * and file the answers. The texts shown are those typed for the step, or else those of its kept
 * fixture, and the differences and the edit state are computed from them. Actions on a single step
 * note its id before the request, so a late answer still lands with that step.
 */
import { DIALOG_DATA } from '@angular/cdk/dialog';
import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type {
  WorkflowDebugFixture,
  WorkflowDebugFixtures,
  WorkflowDebugPreview,
  WorkflowDebugRun,
} from '#shared/records/workflow-debug';
import { STEPS } from '#shared/steps/steps';
import { type JsonRecord, isRecord, parseJson } from '#shared/workflow/json-value';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { LatestRequest } from '../../../services/latest-request';
import { ToastService } from '../../../services/toast';
import { compareDebugOutputs } from './compare-outputs';
import { flattenStepsWithDepth } from './debug-steps';
import type { DebuggerData } from './open-debugger';
import {
  FIXTURE_PARTS,
  type FixtureData,
  type FixtureTexts,
  fixtureTexts,
  jsonText,
  objectFromJson,
} from './fixture-texts';

/**
 * One step of a workflow at a time, with the data that it is tried out with. What the main process
 * answers belongs to the step that it was asked for, whichever is selected by then.
 */
@Injectable()
export class StepDebugging {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirm = inject(ConfirmService);
  private readonly historyRequest = new LatestRequest();

  private readonly opened = inject<DebuggerData>(DIALOG_DATA);
  readonly workflow = this.opened.workflow;
  readonly steps = flattenStepsWithDepth(this.workflow);
  /**
   * The step asked for wins over the first one. A workflow without steps has no selected step.
   */
  readonly selectedStepId = signal(this.opened.stepId ?? this.steps[0]?.step.id ?? '');
  private readonly fixtures = signal<WorkflowDebugFixtures>({});
  readonly history = signal<readonly WorkflowDebugRun[]>([]);
  /**
   * True from the start, so nothing passes for loaded before initialize has run.
   */
  readonly loading = signal(true);
  /** A save, run, capture or clear is under way. There is one at a time. */
  readonly busy = signal(false);
  readonly error = signal('');
  /** What the user typed, by step: looking at another one costs nothing. */
  private readonly typed = signal<Readonly<Record<string, FixtureTexts>>>({});
  /**
   * Typed texts are stored whole for a step, so they hide all three kept ones as soon as one field
   * is edited.
   */
  readonly texts = computed(() => this.typed()[this.selectedStepId()] ?? this.keptTexts());
  /**
   * Belongs to the selected step: selecting a step or replacing its fixture sets it back to null.
   */
  readonly preview = signal<WorkflowDebugPreview | null>(null);

  readonly selectedStep = computed(
    () => this.steps.find(({ step }) => step.id === this.selectedStepId())?.step,
  );
  /** The selected step only turns data into data: it runs without a question. */
  readonly previewSafe = computed(() => {
    // Without a selected step this comes out false, so a run counts as live and asks first.
    const type = this.selectedStep()?.type;
    return type !== undefined && STEPS[type].safeToTry === true;
  });
  /**
   * Compares with the text as it stands, saved or not. While that parses to no object, the
   * expected side counts as {} and every output shows as added.
   */
  readonly differences = computed(() => {
    const expected = parseJson(this.texts().pinnedOutput);
    return compareDebugOutputs(isRecord(expected) ? expected : {}, this.preview()?.outputs ?? {});
  });
  /** The user typed something that is not saved. */
  readonly hasEdits = computed(() =>
    Object.entries(this.typed()).some(([stepId, texts]) => {
      // Both sides are brought to the same layout, so spacing alone is no edit: {"a":1} typed on
      // one line equals the indented kept text. The order of keys still counts.
      const kept = this.keptTexts(stepId);
      return FIXTURE_PARTS.some(({ key }) => jsonText(parseJson(texts[key])) !== kept[key]);
    }),
  );

  async initialize(): Promise<void> {
    this.loading.set(true);
    this.error.set('');
    try {
      const workflowId = this.workflow.id;
      this.fixtures.set(await this.ipc.invoke(IPC.workflow.debugList, { workflowId }));
      // Loading lasts until the history is in as well. selectStep turns a failed history request
      // into an empty list, so that failure does not bring up the error.
      await this.selectStep(this.selectedStepId());
    } catch (error) {
      this.error.set(failureText(error, 'Debugger data could not be loaded.'));
    } finally {
      this.loading.set(false);
    }
  }

  async selectStep(stepId: string): Promise<void> {
    const isLatest = this.historyRequest.begin();
    this.selectedStepId.set(stepId);
    this.preview.set(null);
    const runs = await this.ipc
      .invoke(IPC.workflow.debugHistory, { workflow: this.workflow, stepId })
      .catch(() => []);
    // If the user goes from step A to step B and the runs of A arrive last, they are dropped.
    if (isLatest()) this.history.set(runs);
  }

  edit(part: keyof FixtureTexts, text: string): void {
    // Starts from the texts shown, so the first edit of a step copies its kept parts along with
    // the changed one.
    const texts = { ...this.texts(), [part]: text };
    this.typed.update((typed) => ({ ...typed, [this.selectedStepId()]: texts }));
  }

  async save(): Promise<void> {
    const fixture = this.fixtureFromEditors();
    if (!fixture) return;
    // Read before the wait, as the user may select another step while the save is under way.
    const stepId = this.selectedStepId();
    await this.toasts.once(this.busy, 'Fixture not saved', async () => {
      const workflowId = this.workflow.id;
      const saved = await this.ipc.invoke(IPC.workflow.debugSave, { workflowId, stepId, fixture });
      // The typed texts stay. Once the kept fixture holds the same values, hasEdits no longer
      // counts them.
      this.file(stepId, saved);
      this.toasts.success('Debug fixture saved', 'Stored encrypted on this device.');
    });
  }

  /** What reaches outside runs once, and only when the user says so. */
  async runPreview(): Promise<void> {
    // Invalid texts are told of first, before the user is asked about a live run.
    const fixture = this.fixtureFromEditors();
    if (!fixture || this.busy()) return;
    const isLive = !this.previewSafe();
    if (isLive && !(await this.confirmLiveRun())) return;
    const stepId = this.selectedStepId();
    await this.toasts.once(this.busy, 'Preview failed', async () => {
      // The former result goes before the request, so a failed run leaves no old output on screen.
      this.preview.set(null);
      const { input, results } = fixture;
      const preview = await this.ipc.invoke(IPC.workflow.debugPreview, {
        workflow: this.workflow,
        stepId,
        context: { input, results },
        allowExternalExecution: isLive,
      });
      // The result of a step that is no longer selected is dropped, or it would show beside the
      // data of another one.
      if (this.selectedStepId() === stepId) this.preview.set(preview);
    });
  }

  /** What came out is what is expected from now on. */
  async promote(): Promise<void> {
    const outputs = this.preview()?.outputs;
    if (!outputs || this.busy()) return;
    // Goes through the editor, so that save checks and stores all three texts. If another one is
    // invalid, nothing is sent and the output stays as an unsaved edit.
    this.edit('pinnedOutput', jsonText(outputs));
    await this.save();
  }

  async capture({ taskId }: WorkflowDebugRun): Promise<void> {
    const stepId = this.selectedStepId();
    await this.toasts.once(this.busy, 'Run not captured', async () => {
      const { workflow } = this;
      const captured = { workflow, stepId, taskId };
      const fixture = await this.ipc.invoke(IPC.workflow.debugCapture, captured);
      // The captured data wins over what was typed, unlike in save, which leaves the typed texts
      // alone.
      this.replace(stepId, fixture);
      this.toasts.success(
        'Run captured',
        'Sensitive input keys were redacted before encrypted storage.',
      );
    });
  }

  async clearFixture(): Promise<void> {
    if (this.busy()) return;
    const isSure = await this.confirm.confirm({
      title: 'Clear debug fixture?',
      message:
        'The encrypted input, prior results and expected output for this step will be removed.',
      confirmText: 'Clear fixture',
      danger: true,
    });
    if (!isSure) return;
    const stepId = this.selectedStepId();
    await this.toasts.once(this.busy, 'Fixture not cleared', async () => {
      await this.ipc.invoke(IPC.workflow.debugClear, { workflowId: this.workflow.id, stepId });
      // With no fixture left, the fields fall back to the defaults of fixtureTexts: an input with
      // a blank message, and {} for the other two.
      this.replace(stepId, undefined);
    });
  }

  /** For fixtures that cannot be read any more, which keep the debugger from opening. */
  async clearAll(): Promise<void> {
    const isSure = await this.confirm.confirm({
      title: 'Clear all debug fixtures?',
      message:
        'The encrypted input, prior results and expected output for every step of this workflow will be removed.',
      confirmText: 'Clear fixtures',
      danger: true,
    });
    if (!isSure) return;
    await this.toasts.once(this.busy, 'Fixtures not cleared', async () => {
      // Without a stepId, the request is for the whole workflow. Loading again then resets the
      // error and reads the fixtures anew.
      await this.ipc.invoke(IPC.workflow.debugClear, { workflowId: this.workflow.id });
      await this.initialize();
    });
  }

  private confirmLiveRun(): Promise<boolean> {
    return this.confirm.confirm({
      title: `Run ${this.selectedStep()?.name ?? 'this step'} live?`,
      message:
        'This executes the real step with its configured connectors, accounts, AI providers, workspace, files, commands, Git operations, or notifications. Remote systems and local files may change.',
      confirmText: 'Run live step',
      danger: true,
      icon: 'play',
    });
  }

  /** Tells of every text that is no JSON object, and then answers nothing. */
  private fixtureFromEditors(): FixtureData | undefined {
    const read = (key: keyof FixtureTexts, name: string): JsonRecord | undefined => {
      try {
        return objectFromJson(this.texts()[key]);
      } catch (error) {
        this.toasts.error(`${name} is invalid`, failureText(error, ''));
        return undefined;
      }
    };
    // All three are read before the result is judged, so each invalid text gets its own toast. The
    // names here must follow the order of FIXTURE_PARTS.
    const [input, results, pinnedOutput] = FIXTURE_PARTS.map(({ key, name }) => read(key, name));
    // An empty object is truthy, so {} passes; a failed read is what makes the result undefined.
    return input && results && pinnedOutput && { input, results, pinnedOutput };
  }

  private keptTexts(stepId = this.selectedStepId()): FixtureTexts {
    return fixtureTexts(this.fixtures()[stepId]);
  }

  /** The fixture takes the place of what was typed for the step too. */
  private replace(stepId: string, fixture: WorkflowDebugFixture | undefined): void {
    this.file(stepId, fixture);
    // Takes the step out of the typed texts, which makes the fields show the kept fixture again.
    this.typed.update(({ [stepId]: _former, ...others }) => others);
    if (this.selectedStepId() === stepId) this.preview.set(null);
  }

  private file(stepId: string, fixture: WorkflowDebugFixture | undefined): void {
    // Builds a new object, as the signal would not notice a change within the old one. Without a
    // fixture, the entry of the step is left out.
    this.fixtures.update(({ [stepId]: _former, ...others }) =>
      fixture ? { ...others, [stepId]: fixture } : others,
    );
  }
}
