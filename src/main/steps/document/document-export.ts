/*
 * Settles what to export, in which format and under which name, then has the document made and
 * writes it into the run's workspace. The source is the step's own input, or else the template
 * rendered earlier. When the user names no path, one is derived from the title and reserved for
 * the step, in a list kept per run, so that loop rounds and other steps do not take each other's
 * files. The format and path are checked before the conversion starts.
 */
import { NonRetryableError } from '#shared/errors';
import type { DocumentSource } from '#shared/worker-calls/document';
import { parseJson, plainText, recordOf } from '#shared/workflow/json-value';
import type { WorkflowStep } from '#shared/workflow/definition';
import type { RunTask, StepContext } from '#shared/workflow/step-context';
import { templateReference } from '#shared/workflow/step-inputs';

import { taskStepRepo } from '../../database/repos/task-step-repo';
import {
  EXPORT_EXTENSION,
  exportDocument,
  type ExportTarget,
} from '../../documents/export-document';
import { resolveInWorkspace } from '../../security/path-guard';
import { rowsOfAnswer } from '../../step-kit/input-values';
import { stepResultKey } from '../../step-kit/result-keys';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { documentName } from '../support/slug';
import { writeToWorkspace } from '../support/workspace-output';

const SOURCE_FORMATS = ['markdown', 'html', 'text', 'json'] as const;

/** Turns a text or the data of an earlier step into a file that offices use. */
export const handler: StepHandler = {
  type: 'DOCUMENT_EXPORT',
  async execute(step, context) {
    const { bag, log, signal, task, workspaceDir } = context;
    const inputs = new StepInputs(step.inputs, context);
    const source = sourceOf(inputs);
    // An empty source falls back to the result of a Render Template step, if there is one.
    const content =
      source.content || inputs.textOr('source', 'Content', plainText(bag.results.renderedTemplate));
    if (!content) {
      throw new NonRetryableError(
        'Document Export requires source content. Set "source" or run a Render Template step first.',
      );
    }
    const target = inputs.written('exportAs').toLowerCase() || 'pdf';
    if (!isTarget(target)) throw new NonRetryableError(`Unsupported export target: ${target}`);
    if (!workspaceDir) throw new Error('This run has no workspace folder.');
    const title = inputs.text('title') || task.name;
    const extension = EXPORT_EXTENSION[target];
    const named = inputs.text('outputPath');
    // The extension is compared without case, so "out/Report.DOCX" stays and "a" becomes "a.docx".
    // A path that the user names is not numbered; freeName serves only the derived ones.
    const path = named
      ? named.toLowerCase().endsWith(extension)
        ? named
        : named + extension
      : freeName(documentName(title), extension, step, context);
    // Called for its error alone: a path that leaves the workspace fails here, before any work
    // goes into the conversion.
    resolveInWorkspace(workspaceDir, path);
    log.info(`Exporting ${source.sourceFormat} → ${target.toUpperCase()} (${path})…`);
    const bytes = await exportDocument({ ...source, content, title }, target, { signal });
    // The published path is the one that the write returns, which can differ from the one asked
    // for: "./out/Report.DOCX" comes back as "out/Report.DOCX".
    const written = await writeToWorkspace(context, path, bytes);
    bag.results[stepResultKey(step, 'exportedDocument')] = written;
    log.info(`✔ Document exported: ${written}`);
  },
  summary: (settings) => ({
    title: settings.shown('title', 'Document'),
    outputPath: settings.shown('outputPath'),
    sourceFormat: settings.stored('sourceFormat', 'markdown'),
  }),
};

/** By run: the files that got their names here, each with the step that wrote it. */
const namedByRun = new WeakMap<RunTask, Map<string, string>>();

/** A name that no other step or round of a loop has taken. The step itself may write its file again. */
function freeName(
  name: string,
  extension: string,
  { id }: WorkflowStep,
  { task }: StepContext,
): string {
  // The first derived name of a run loads what is stored; later ones use the map in memory. The
  // key is the task object itself, not its id, and the entry can be collected along with it.
  const taken = namedByRun.get(task) ?? filesBefore(task);
  namedByRun.set(task, taken);
  // The first candidate has no number, the next are "-2", "-3" and so on. The loop ends because
  // the map holds finitely many names.
  for (let number = 1; ; number++) {
    const path = `${name}${number === 1 ? '' : `-${number}`}${extension}`;
    const writer = taken.get(path);
    // A name held by the same step id is taken again, so a retry keeps its file. Loop rounds have
    // different ids, such as a::iter0 and a::iter1.
    if (writer && writer !== id) continue;
    // Reserved before the file exists, and with no await since the lookup, so steps that run at
    // the same time cannot get the same name.
    taken.set(path, id);
    return path;
  }
}

/** A run that goes on after an interruption finds what its earlier rounds have written. */
const filesBefore = ({ id }: RunTask): Map<string, string> =>
  new Map(
    taskStepRepo
      .resultsOf(id, 'DOCUMENT_EXPORT')
      .flatMap(({ workflowStepId, stepOutputs }) =>
        Object.values(recordOf(parseJson(stepOutputs))).map((path) => [
          plainText(path),
          workflowStepId,
        ]),
      ),
  );

/**
 * Looks at own keys only, so inherited names such as "constructor" are not accepted as targets.
 */
const isTarget = (target: string): target is ExportTarget =>
  Object.hasOwn(EXPORT_EXTENSION, target);

function sourceOf(inputs: StepInputs): Pick<DocumentSource, 'content' | 'sourceFormat'> {
  const content = inputs.text('source');
  const sourceFormat = inputs.choice('sourceFormat', SOURCE_FORMATS, 'markdown');
  // Text that is more than a reference keeps the chosen format. For JSON, values are put in
  // escaped: a "b" inside {"a":"..."} becomes a \"b\".
  if (!templateReference(inputs.written('source'))) {
    return { content: sourceFormat === 'json' ? inputs.jsonText('source') : content, sourceFormat };
  }
  // A table of an earlier step is data, whatever the step calls it.
  const value = inputs.value('source');
  // An object counts as data only if its JSON is exactly the text that the input resolves to;
  // otherwise that text is exported in the chosen format.
  const isData = typeof value === 'object' && JSON.stringify(value) === content;
  // Data is exported as JSON rows, even if the sourceFormat setting says something else.
  return isData
    ? { content: JSON.stringify(rowsOfAnswer(value)), sourceFormat: 'json' }
    : { content, sourceFormat };
}
