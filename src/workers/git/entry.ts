import { readRepository } from '#node/git/read-repository';
import { commitStaged, openRepository, setAuthor } from '#node/git/repository';
import { applyToolchainPath } from '#node/toolchains/toolchain-path';

import { runWorker } from '../runtime/run-worker';
import { checkoutFolder } from './checkout-folder';
import { clone } from './clone';
import { summarize } from './summarize';

applyToolchainPath();

runWorker<'git'>({
  'git:clone': clone,
  async 'git:commit'({ workspaceDir, message, authorName, authorEmail }, { signal }) {
    const git = openRepository(checkoutFolder(workspaceDir), undefined, { signal });
    await setAuthor(git, { name: authorName, email: authorEmail });
    await git.raw('add', '.');
    return { commit: await commitStaged(git, message) };
  },
  async 'git:status'({ workspaceDir }, { signal }) {
    const git = await readRepository(checkoutFolder(workspaceDir), undefined, { signal });
    const { current, modified, created } = await git.status(['--ignore-submodules=dirty']);
    return { current, modified, created };
  },
  'git:index': ({ workspaceDir }, { signal }) => summarize(workspaceDir, signal),
});
