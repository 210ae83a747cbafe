import type { GeneratedAppBundle } from '#shared/apps/generated-app';
import { commandGroup, eventGroup, LOCAL_MODEL, MINUTE, takes } from '#shared/commands/declare';
import { draftRequestSchema, modelChoice } from '#shared/commands/inputs/draft-request';
import { z } from '#shared/commands/schema-language';
import type { AppDefinition, AppFormDefinition, AppTemplateDefinition } from '#shared/records/app';
import type { ClarifyQuestion } from '#shared/workflow/drafting/clarify-questions';

export const events = eventGroup({});

const ASK = { needs: 'model', callsPerMinute: 20, timeLimit: LOCAL_MODEL + MINUTE } as const;
const WRITE = { needs: 'model', callsPerMinute: 10, timeLimit: LOCAL_MODEL + MINUTE } as const;
/** The model may have to mend what it wrote, twice. */
const WRITE_ALL = { ...WRITE, timeLimit: 3 * LOCAL_MODEL + MINUTE } as const;

/** Apps, forms and templates written and changed by AI. None of these commands stores anything. */
export const commands = commandGroup('apps', {
  formsClarify: { channel: 'apps:forms:clarify', ...ASK },
  formsGenerate: { channel: 'apps:forms:generate', ...WRITE },
  formsRefine: { channel: 'apps:forms:refine', ...WRITE },
  templatesClarify: { channel: 'apps:templates:clarify', ...ASK },
  templatesGenerate: { channel: 'apps:templates:generate', ...WRITE },
  templatesRefine: { channel: 'apps:templates:refine', ...WRITE },
  appsClarify: { channel: 'apps:app:clarify', ...ASK },
  appsGenerate: { channel: 'apps:app:generate', ...WRITE_ALL },
  appsRefine: { channel: 'apps:app:refine', ...WRITE },
});

/** At most 8 questions; none when the request says all, or when no model could be asked. */
const clarify = () =>
  takes(() => z.object({ prompt: z.string().min(1), ...modelChoice() })).answers<{
    readonly questions: readonly ClarifyQuestion[];
  }>();

/** `answers` are the user's, by the text of the questions: the model reads both. */
const generate = () =>
  takes(() =>
    draftRequestSchema().extend({ answers: z.record(z.string(), z.string()).optional() }),
  );

/** `current` is the record as an editor holds it, stored or not. What the model leaves out stays. */
const refine = <Current>() =>
  takes(() =>
    draftRequestSchema().extend({
      current: z.custom<Partial<Current>>(
        (value) => typeof value === 'object' && value !== null && !Array.isArray(value),
      ),
    }),
  );

/** The id of what was written is new, and nothing is stored under it. What was changed keeps its own. */
export const contracts = () => ({
  formsClarify: clarify(),
  formsGenerate: generate().answers<AppFormDefinition>(),
  /** Fields keep their ids and keys, and all that the model did not write about. */
  formsRefine: refine<AppFormDefinition>().answers<AppFormDefinition>(),
  templatesClarify: clarify(),
  templatesGenerate: generate().answers<AppTemplateDefinition>(),
  templatesRefine: refine<AppTemplateDefinition>().answers<AppTemplateDefinition>(),
  appsClarify: clarify(),
  /** `generatedAppCompatibilityIssues` tells whether it can be stored. */
  appsGenerate: generate().answers<GeneratedAppBundle>(),
  /** The app's settings alone: its form is changed by `formsRefine`. */
  appsRefine: refine<AppDefinition>().answers<
    Partial<AppDefinition> & Pick<AppDefinition, 'name' | 'description' | 'workflowId' | 'enabled'>
  >(),
});
