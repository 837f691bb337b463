/*
 * History entries together with the subject and workspace they belong to, in a list that tells
 * whether more entries follow.
 */
import type { ActivitySubject } from '@qor/core/activity';
import type { Color } from '@qor/core/colors';
import type { HistoryEntry } from './history';

export interface ActivityEntry extends HistoryEntry {
  subject: ActivitySubject;
  subjectId: string;
  /** The subject's title as it is now. */
  title: string;
  isDeleted: boolean;
  workspaceName: string;
  workspaceColor: Color;
}

export interface ActivityList {
  items: ActivityEntry[];
  hasMore: boolean;
}
