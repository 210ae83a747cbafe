/*
 * Reads three optional tool folders from a step's inputs and refuses the step when a given one
 * cannot be used. The same inner function reads and checks each of them.
 */
import { existsSync } from 'node:fs';
import { isAbsolute } from 'node:path';

import { NonRetryableError } from '#shared/errors';
import type { TemplateRun } from '#shared/templates/template-root';
import type { JsonRecord } from '#shared/workflow/json-value';

import { StepInputs } from '../../step-kit/step-inputs';

export interface ToolchainPaths {
  readonly nodePath: string;
  readonly pythonPath: string;
  readonly javaPath: string;
}

/** The folders of the tools that a step brings for its commands; empty for the system's own. */
export function resolveStepToolchainPaths(inputs: JsonRecord, run: TemplateRun): ToolchainPaths {
  const reader = new StepInputs(inputs, run);
  // The name serves as both the input's key and the result's field, so the two must stay equal.
  const folder = (name: keyof ToolchainPaths) => {
    const path = reader.text(name);
    // An empty path passes unchecked. A relative one is refused even if it exists, since its
    // meaning would depend on the process's working directory.
    if (path && !(isAbsolute(path) && existsSync(path))) {
      throw new NonRetryableError(
        `Native toolchain folder does not exist or is not absolute: ${path}`,
      );
    }
    return path;
  };
  return {
    nodePath: folder('nodePath'),
    pythonPath: folder('pythonPath'),
    javaPath: folder('javaPath'),
  };
}
