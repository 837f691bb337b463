/*
 * Gives each activity subject an icon; the type rejects a missing one.
 */
import type { ActivitySubject } from '@qor/core/activity';
import type { IconName } from '../../ui/icons';

export const SUBJECT_ICONS: Readonly<Record<ActivitySubject, IconName>> = Object.freeze({
  task: 'list',
  document: 'document',
});
