/*
 * Holds the readiness contract of one project and runs the actions that change it: compiling,
 * repairing, waiving and revoking. Each action calls the store through the same held value, so the
 * contract signal, and the sorted and repairable findings computed from it, follow the latest
 * answer. Call open first, as it sets the project id that the other calls send. A failed compile
 * is kept in the error signal, while the other actions report failures as toasts.
 */
import { Injectable, computed, inject, signal } from '@angular/core';

import type { IntakeFinding, ProjectIntakeContract } from '#shared/projects/readiness';
import { counted } from '#shared/text/counted';

import { failureText } from '../../../../services/failure-text';
import { LoadedValue } from '../../../../services/loaded-value';
import { ProjectStore } from '../../../../services/project-store';
import { ToastService } from '../../../../services/toast';

/** What Orvane can add to a spec by itself. */
const REPAIRS: Partial<Record<IntakeFinding['category'], { label: string; explanation: string }>> =
  {
    acceptance_criteria: {
      label: 'Add acceptance checks',
      explanation:
        'Creates checkable outcomes from the requirements already in this specification.',
    },
    deliverable_ownership: {
      label: 'Add implementation files',
      explanation:
        'Adds conservative, stack-aware file ownership. Review the suggested paths before building.',
    },
  };

/**
 * The order is the rank: orderedFindings sorts by the index in this list.
 */
const SEVERITIES: readonly IntakeFinding['severity'][] = ['blocker', 'warning', 'info'];

/** In characters, without blanks at the ends. */
export const SHORTEST_REASON = 10;
/**
 * Bounds the loop in autoFixAll, which would otherwise never end if repairs kept leaving something
 * repairable.
 */
const MOST_REPAIRS = 1000;

/** Whether a project is ready to be built, and what the user does about it. One for each dialog. */
@Injectable()
export class ProjectReadinessModel {
  private readonly store = inject(ProjectStore);
  private readonly toasts = inject(ToastService);
  private readonly held = new LoadedValue<ProjectIntakeContract | null>(null);

  private projectId = '';
  readonly contract = this.held.value;
  readonly loading = signal(false);
  readonly error = signal('');
  /** The id of the finding that is being repaired, or "all". */
  readonly fixing = signal<string | null>(null);
  /**
   * Keyed by finding id, and replaced as a whole on each change, since a signal doesn't notice a
   * mutated object.
   */
  private readonly waiverDrafts = signal<Readonly<Record<string, string>>>({});

  /** What needs the user first. */
  readonly orderedFindings = computed(() => {
    // Waived findings go after all open ones: an open blocker ranks 0 and an open info 2, while a
    // waived blocker ranks 3 + 0 = 3. toSorted leaves the contract's own array alone and keeps the
    // given order among equal ranks.
    const rank = ({ waiver, severity }: IntakeFinding) =>
      (waiver ? SEVERITIES.length : 0) + SEVERITIES.indexOf(severity);
    return (this.contract()?.findings ?? []).toSorted((one, other) => rank(one) - rank(other));
  });
  readonly repairableFindings = computed(() =>
    this.orderedFindings().filter((finding) => this.canAutoFix(finding)),
  );

  async open(projectId: string): Promise<void> {
    this.projectId = projectId;
    await this.compile();
  }

  async compile(): Promise<void> {
    // A call made while another compile runs returns at once and doesn't wait for that one.
    if (this.loading()) return;
    this.loading.set(true);
    this.error.set('');
    try {
      await this.held.load(() => this.store.intakeCompile(this.projectId));
    } catch (error) {
      this.error.set(failureText(error, 'Could not compile project readiness.'));
    } finally {
      this.loading.set(false);
    }
  }

  canAutoFix({ waiver, category }: IntakeFinding): boolean {
    return !waiver && category in REPAIRS;
  }

  autoFixLabel({ category }: IntakeFinding): string {
    return REPAIRS[category]?.label ?? '';
  }

  autoFixExplanation({ category }: IntakeFinding): string {
    return REPAIRS[category]?.explanation ?? '';
  }

  async autoFix({ id, fingerprint }: IntakeFinding): Promise<void> {
    // Passes the same fixing signal as autoFixAll, so a single value tells the dialog that a
    // repair of either kind is running.
    await this.toasts.once(
      [this.fixing, id],
      (error) => this.toasts.error(failureText(error, 'Could not fix this automatically.')),
      async () => {
        await this.held.load(() => this.store.intakeAutoFix(this.projectId, id, fingerprint));
        this.toasts.success(
          'Specification repaired',
          'Review the generated checks or file paths whenever you want.',
        );
      },
    );
  }

  /** One after the other, as each repair may change what is found. */
  async autoFixAll(): Promise<void> {
    await this.toasts.once(
      [this.fixing, 'all'],
      async (error) => {
        // Some repairs may have gone through before the one that failed, so the contract is
        // compiled again before the failure is reported.
        await this.compile();
        this.toasts.error(failureText(error, 'Could not repair every issue automatically.'));
      },
      async () => {
        let count = 0;
        for (; count < MOST_REPAIRS; count++) {
          // Reads the contract anew on each turn, because the last repair may have changed the
          // findings and their fingerprints. With two repairable findings, the third turn finds
          // none and breaks with count at 2, the number in the toast.
          const next = this.contract()?.findings.find((finding) => this.canAutoFix(finding));
          if (!next) break;
          await this.held.load(() =>
            this.store.intakeAutoFix(this.projectId, next.id, next.fingerprint),
          );
        }
        this.toasts.success(
          'Readiness repaired',
          `${counted(count, 'generated specification issue')} fixed.`,
        );
      },
    );
  }

  waiverDraft(findingId: string): string {
    return this.waiverDrafts()[findingId] ?? '';
  }

  setWaiverDraft(findingId: string, text: string): void {
    this.waiverDrafts.update((drafts) => ({ ...drafts, [findingId]: text }));
  }

  async waive({ id, fingerprint }: IntakeFinding): Promise<void> {
    // Only the trimmed text is measured and sent; the draft itself stays as typed.
    const reason = this.waiverDraft(id).trim();
    if (reason.length < SHORTEST_REASON) {
      this.toasts.info(`Explain the waiver in at least ${SHORTEST_REASON} characters.`);
      return;
    }
    try {
      await this.held.load(() => this.store.intakeWaive(this.projectId, id, fingerprint, reason));
      // Cleared only after the store has accepted the waiver, so a failure leaves the reason in
      // place for another try.
      this.setWaiverDraft(id, '');
      this.toasts.success('Finding waived with an auditable reason');
    } catch (error) {
      this.toasts.error(failureText(error, 'Could not save the waiver.'));
    }
  }

  async revokeWaiver(findingId: string): Promise<void> {
    try {
      await this.held.load(() => this.store.intakeRevokeWaiver(this.projectId, findingId));
      this.toasts.success('Waiver revoked');
    } catch (error) {
      this.toasts.error(failureText(error, 'Could not revoke the waiver.'));
    }
  }
}
