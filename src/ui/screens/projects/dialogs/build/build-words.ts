/*
 * Turns the mode of a build and the counts in its dialog data into the words that the dialog
 * shows. It keeps no state: the dialog looks up its mode in MODE_WORDS and asks primaryActionLabel
 * once for the start button.
 */
import type { IconName } from '../../../../kit/icon/icons';
import type { ProjectBuildDialogData } from '../project-dialogs';

type Mode = ProjectBuildDialogData['mode'];

interface ModeWords {
  readonly title: string;
  /** What this build does. */
  readonly explanation: string;
  readonly icon: IconName;
}

/**
 * The keys come from the dialog data's own type, so a mode added there does not compile until it
 * has words here.
 */
export const MODE_WORDS: Readonly<Record<Mode, ModeWords>> = {
  run: {
    title: 'Run project',
    explanation: 'Builds the specs in order, and proves each one before the next begins.',
    icon: 'play',
  },
  resume: {
    title: 'Resume project',
    explanation: 'Goes on where the build stopped. Specs that are done stay as they are.',
    icon: 'play',
  },
  retry: {
    title: 'Retry project',
    explanation: 'Builds the failed specs again, and then those that waited for them.',
    icon: 'retry',
  },
  checks: {
    title: 'Final checks',
    explanation:
      'Builds no spec. Runs the checks of the whole project, and lets the agent repair what fails.',
    icon: 'retry',
  },
};

/** What the start button does. */
export function primaryActionLabel({
  mode,
  divergedCount,
  failedCount,
  failingChecks,
}: Pick<
  ProjectBuildDialogData,
  'mode' | 'divergedCount' | 'failedCount' | 'failingChecks'
>): string {
  // Comes before the mode: with one diverged spec and three failed ones, a retry reads 'Continue
  // from current workspace' and not 'Retry 3 failed specs'.
  if (divergedCount > 0) return 'Continue from current workspace';
  switch (mode) {
    case 'checks':
      return failingChecks.length > 0 ? 'Repair and re-check' : 'Run final checks';
    case 'retry':
      // Keeps a retry without failed specs from reading 'Retry 0 failed specs'.
      if (failedCount === 0) return 'Retry';
      return failedCount === 1 ? 'Retry failed spec' : `Retry ${failedCount} failed specs`;
    case 'resume':
      return 'Resume project';
    case 'run':
      return 'Run project';
  }
}
