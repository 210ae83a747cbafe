import { IPC_EVENTS } from '#shared/channels';
import type { ProjectGenerationProgress } from '#shared/projects/plan-generation';

import { eventBus } from '../../core/event-bus';

type Phase = Omit<ProjectGenerationProgress, 'operationId'>;

export const PHASES = {
  starting: { stage: 'starting', percent: 5, message: 'Preparing your project plan…' },
  planning: {
    stage: 'planning',
    percent: 15,
    message: 'The AI is designing specifications, skills, and project rules…',
  },
  answering: {
    stage: 'planning',
    percent: 55,
    message: 'The AI is actively building your project plan…',
  },
  joined: {
    stage: 'planning',
    percent: 55,
    message: 'Reconnected to the project plan already being generated…',
  },
  validating: {
    stage: 'validating',
    percent: 82,
    message: 'Checking the generated plan for complete, buildable specifications…',
  },
  saving: {
    stage: 'saving',
    percent: 90,
    message: 'Creating the project and saving its specifications…',
  },
  completed: { stage: 'completed', percent: 100, message: 'Project plan created successfully.' },
  cancelling: { stage: 'cancelling', message: 'Cancelling project generation…' },
} as const satisfies Record<string, Phase>;

const SIGN_OF_LIFE_MS = 15_000;
const MIN_PAUSE_MS = 1000;

/**
 * Tells everybody who waits for a plan how far it is, and repeats it while nothing else is heard:
 * their windows give up on a silent one.
 */
export class GenerationProgress {
  #phase: Phase = PHASES.starting;
  #toldAt = 0;
  readonly #heartbeat = setInterval(() => this.tell(this.#phase), SIGN_OF_LIFE_MS).unref();

  constructor(private readonly operationIds: ReadonlySet<string>) {}

  enter(phase: Phase): void {
    this.#phase = phase;
    this.tell(phase);
  }

  /** Says something in between, which is no phase of its own. */
  tell(phase: Phase): void {
    this.#toldAt = Date.now();
    for (const operationId of this.operationIds) {
      eventBus.publish(IPC_EVENTS.projectGenerationProgress, { operationId, ...phase });
    }
  }

  /** A piece of the model's answer has arrived. */
  hearAnswer(): void {
    if (this.#phase !== PHASES.answering || Date.now() - this.#toldAt >= MIN_PAUSE_MS) {
      this.enter(PHASES.answering);
    }
  }

  end(): void {
    clearInterval(this.#heartbeat);
  }
}
