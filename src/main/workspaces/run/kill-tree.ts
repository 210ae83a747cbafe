import { endProcessTrees } from '#node/processes/end-process-trees';

const GRACE_MS = 1500;
const OWN_GROUP = process.platform !== 'win32';

/** Ends a process that leads its own group, with everything that it started. */
export async function killTree(pid: number): Promise<void> {
  await endProcessTrees([{ pid, group: OWN_GROUP }], GRACE_MS);
}
