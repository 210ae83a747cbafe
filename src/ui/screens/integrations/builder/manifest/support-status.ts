/*
 * Moves the support status of a connector between the manifest and a form. lifecycleToForm cuts
 * the stored time to a UTC day, and applyLifecycleForm turns the day back into midnight UTC. An
 * active connector with no note or date is written as no lifecycle at all, which reads back as
 * 'active'.
 */
import { type JsonRecord, plainText, recordOf } from '#shared/workflow/json-value';

import { changeManifest } from './manifest-text';

export const LIFECYCLE_STATUSES = ['active', 'maintenance', 'deprecated', 'revoked'] as const;
type LifecycleStatus = (typeof LIFECYCLE_STATUSES)[number];

export interface LifecycleForm {
  readonly status: LifecycleStatus;
  /** A day, as "2027-03-31", or empty. */
  readonly supportUntil: string;
  readonly message: string;
}

const MAX_NOTE = 1000;

export function lifecycleToForm(manifest: JsonRecord): LifecycleForm {
  const lifecycle = recordOf(manifest['lifecycle']);
  const until = new Date(plainText(lifecycle['supportUntil']));
  // The validity check has to come first, because toISOString throws on an invalid date.
  return {
    status: LIFECYCLE_STATUSES.find((status) => status === lifecycle['status']) ?? 'active',
    supportUntil: Number.isNaN(until.getTime()) ? '' : until.toISOString().slice(0, 10),
    message: plainText(lifecycle['message']),
  };
}

export const applyLifecycleForm = (text: string, form: LifecycleForm): string =>
  changeManifest(text, (manifest) => {
    const { status } = form;
    const message = form.message.trim();
    if (message.length > MAX_NOTE) {
      throw new Error('The support note must be 1,000 characters or fewer.');
    }
    // The status alone would not tell people what to do, so every status but 'active' needs a
    // note.
    if (status !== 'active' && !message) {
      throw new Error(
        `Say what "${status}" means for people using this connector — what to do, and by when.`,
      );
    }
    const supportUntil = form.supportUntil && startOfDay(form.supportUntil);
    if (status === 'active' && !message && !supportUntil) {
      delete manifest['lifecycle'];
      return;
    }
    manifest['lifecycle'] = {
      status,
      ...(supportUntil && { supportUntil }),
      ...(message && { message }),
    };
  });

/** A day that no calendar has is refused, and not moved into the next month. */
function startOfDay(day: string): string {
  const time = new Date(`${day}T00:00:00.000Z`);
  // Comparing the result with the input catches a day that was rolled over: "2027-02-30" would
  // come back as "2027-03-02", which does not start with it.
  if (Number.isNaN(time.getTime()) || !time.toISOString().startsWith(day)) {
    throw new Error('The support-until date is not a real date.');
  }
  return time.toISOString();
}
