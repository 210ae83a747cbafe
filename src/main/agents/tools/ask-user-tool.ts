import { askUser } from '../requests/ask-user';
import type { AgentTool } from '../tool';
import { observe } from './outcome';

export const askUserTool: AgentTool = async ({ context, action }) =>
  observe(await askUser(context, action));
