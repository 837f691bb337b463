import type { ChoiceListRecord } from '../../../../shared/records/workspaces';
import { uiTexts } from '../../../texts/ui-texts';

export const MAX_LIST_ITEMS = 200;
export const MAX_ITEM_LENGTH = 200;

/** Leaves room for a number within the 80 characters of a name. */
const MAX_BASE_NAME_LENGTH = 70;

const itemsFrom = (texts: readonly string[]) =>
  texts.map((text) => text.trim().slice(0, MAX_ITEM_LENGTH)).filter(Boolean);

/** The values of a typed text, or of cells that were copied from a spreadsheet. */
export function splitListItems(text: string): string[] {
  return itemsFrom(text.split(/[\n\t]/));
}

/** The options of one field as the items of a list. */
export function itemsOfOptionText(optionText: string): string[] {
  return itemsFrom(optionText.split('\n')).slice(0, MAX_LIST_ITEMS);
}

/** A name for a new list that no other list bears: "Phòng ban", else "Phòng ban 2" and so on. */
export function uniqueListName(label: string, lists: readonly Pick<ChoiceListRecord, 'name'>[]): string {
  const base = (label || uiTexts.template.choice.newName).slice(0, MAX_BASE_NAME_LENGTH);
  const taken = new Set(lists.map(({ name }) => name.toLowerCase()));
  let name = base;
  for (let number = 2; taken.has(name.toLowerCase()); number += 1) name = `${base} ${number}`;
  return name;
}
