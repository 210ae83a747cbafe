import { searchService } from '../search/search-service';
import { gitService } from './git-service';

/** What the panels for search and for git do in a task's workspace. */
export const gitSearchService = { ...searchService, ...gitService };
