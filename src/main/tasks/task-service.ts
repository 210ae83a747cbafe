import { taskRepo } from '../database/repos/task-repo';
import { standIn } from '../standin';
import { openProjectCode } from './project-code';

/** Holds folders open for workspace windows; tasks that do work are still to come. */
export const taskService = standIn('Working on tasks', (missing) => {
  const later = (..._request: unknown[]): never => missing();
  return {
    get: taskRepo.get,
    list: taskRepo.list,
    openProjectCode,
    /** A task without work has no steps. */
    steps: (_id: string) => [],
    create: later,
    update: later,
    continue: later,
    cancel: later,
    forceStop: later,
    pause: later,
    resume: later,
    remove: later,
    recoveryPlan: later,
    retry: later,
    files: later,
    output: later,
    outputs: later,
    openWorkspace: later,
    tree: later,
    treeChildren: later,
    fileIndex: later,
    readFile: later,
    openFileExternal: later,
    writeFile: later,
    createDirectory: later,
    deleteFile: later,
    renameFile: later,
    copyEntry: later,
    moveEntry: later,
    terminalRun: later,
    vibeHistory: later,
    vibeSave: later,
    vibeClear: later,
    vibeMemory: later,
    vibeMemoryUpdate: later,
    vibeMemoryDelete: later,
  };
});
