export {
  killAllProcessTreesNow,
  stopAllProcessTrees,
  trackedProcessTrees,
} from '#node/processes/process-trees';
