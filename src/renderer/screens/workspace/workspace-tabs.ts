/*
 * Pairs each workspace tab's path with its label from the shared texts, as one frozen list.
 */
import { uiTexts } from '../../texts/ui-texts';

const { tabs } = uiTexts.workspace;

export const WORKSPACE_TABS: readonly (readonly [path: string, label: string])[] = Object.freeze([
  ['', tabs.dashboard],
  ['list', tabs.list],
  ['board', tabs.board],
  ['documents', tabs.documents],
  ['templates', tabs.templates],
  ['settings', tabs.settings],
]);
