/*
 * Keeps the choice lists of a workspace as rows whose items sit in one column as JSON text. Items
 * that come in through create, update or addItem pass through uniqueItems, which compares them by
 * the key that names are compared by, and they are parsed again on the way out. Order among lists
 * and the check for a taken name come from NamedRecords, while new items go through #write, which
 * leaves the name alone.
 */
import { DomainError, ErrorCode } from '@qor/core/errors';
import type { ValidPayload } from '../../../shared/ipc-contract';
import type { ChoiceListRecord } from '../../../shared/records/workspaces';
import { requireRecord, softDelete, updateRecord } from '../../database/records';
import { prepared } from '../../database/statements';
import { type LabelDependencies, NamedRecords, nameKey, ofWorkspace } from './named-records';

const MAX_LISTS = 100;
const MAX_ITEMS = 200;

/** Every item once, in the order and the spelling in which it first came. */
function uniqueItems(items: readonly string[]): string[] {
  // A Map keeps the order of first insertion, and a key that is there is not set again, so ['A',
  // 'b', 'a', 'B'] gives ['A', 'b'].
  const byKey = new Map<string, string>();
  for (const item of items) {
    const key = nameKey(item);
    if (!byKey.has(key)) byKey.set(key, item);
  }
  return [...byKey.values()];
}

/** The stored items of two lists as those of one. */
export function joinItems(first: string, second: string): string {
  // '["A"]' and '["a","B"]' give '["A","B"]'. Beyond 200 items the end is cut off, so the second
  // list loses its items first.
  return JSON.stringify(uniqueItems([...JSON.parse(first), ...JSON.parse(second)]).slice(0, MAX_ITEMS));
}

/** The lists of values that the fields of templates offer. */
export class ChoiceListService extends NamedRecords {
  constructor(dependencies: LabelDependencies) {
    super(dependencies, ofWorkspace('choice_lists'));
  }

  list({ workspaceId }: ValidPayload<'choiceLists', 'list'>): ChoiceListRecord[] {
    return prepared<{ id: string; name: string; items: string }>(
      this.db,
      `SELECT id, name, items FROM choice_lists WHERE workspace_id = ? AND deleted_at IS NULL
       ORDER BY sort_order, id LIMIT ${MAX_LISTS}`,
    )
      .all(workspaceId)
      .map(({ id, name, items }) => ({ id, name, items: JSON.parse(items) }));
  }

  /** For the fields that name them: also the removed lists, with what they held last. */
  listForFields(workspaceId: string): { id: string; items: string[]; isRemoved: boolean }[] {
    // SQLite has no booleans: the comparison comes back as 0 or 1 and is turned into one below.
    return prepared<{ id: string; items: string; isRemoved: number }>(
      this.db,
      'SELECT id, items, deleted_at IS NOT NULL AS isRemoved FROM choice_lists WHERE workspace_id = ?',
    )
      .all(workspaceId)
      .map(({ id, items, isRemoved }) => ({ id, items: JSON.parse(items), isRemoved: isRemoved === 1 }));
  }

  create({ workspaceId, name, items }: ValidPayload<'choiceLists', 'create'>): { id: string } {
    requireRecord(this.db, 'workspaces', workspaceId);
    const sortOrder = this.nextOrder(workspaceId);
    return this.insert({ workspaceId, name, items: JSON.stringify(uniqueItems(items)), sortOrder });
  }

  override update({ id, name, items }: ValidPayload<'choiceLists', 'update'>): void {
    // A taken name throws before the items are written, and the transaction keeps both changes
    // together.
    this.db.transaction(() => {
      if (name !== undefined) super.update({ id, name });
      if (items !== undefined) this.#write(id, uniqueItems(items));
    })();
  }

  addItem({ id, item }: ValidPayload<'choiceLists', 'addItem'>): void {
    this.db.transaction(() => {
      const items: string[] = JSON.parse(requireRecord<{ items: string }>(this.db, 'choice_lists', id).items);
      const longer = uniqueItems([...items, item]);
      // Counted after duplicates are gone, so a full list still accepts an item that it already
      // holds.
      if (longer.length > MAX_ITEMS) throw new DomainError(ErrorCode.VALIDATION, 'The list is full');
      // An item that is already there, in whatever capitals, causes no write and so no new
      // version.
      if (longer.length > items.length) this.#write(id, longer);
    })();
  }

  remove({ id }: { id: string }): void {
    softDelete(this.db, 'choice_lists', id, this.now());
  }

  #write(id: string, items: readonly string[]): void {
    updateRecord(this.db, 'choice_lists', id, { items: JSON.stringify(items) }, this.now());
  }
}
