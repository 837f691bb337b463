/*
 * Draws a settings section for items with just a name and a colour, and serves both tags and
 * document types. The caller passes the items together with the matching group of ipcClient calls,
 * which is why ipcClient is needed here as a type alone. Updates and removals run through save,
 * creations through run.
 */
import type { ipcClient } from '../../../client/ipc-client';
import { useAction, useSave } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { Section } from '../../../ui/section';
import { AddNamedItemForm, type NamedItem, NamedItemList, NamedItemRow, RemoveButton } from './named-items';

interface NamedItemsSettingsProps {
  workspaceId: string;
  title: string;
  addLabel: string;
  items: readonly NamedItem[];
  /**
   * Must belong to the same kind as items: update and remove send an item's id without its kind,
   * so nothing here would notice a mix-up.
   */
  calls: typeof ipcClient.tags | typeof ipcClient.documentTypes;
  /** Asked before an item is removed. */
  removeQuestion: string;
}

/** Labels of the workspace that have no more than a name and a colour. */
export function NamedItemsSettings({
  workspaceId,
  title,
  addLabel,
  items,
  calls,
  removeQuestion,
}: NamedItemsSettingsProps) {
  const run = useAction();
  const save = useSave();
  return (
    <Section title={title} className="form-card">
      <NamedItemList
        rows={items.map((item) => (
          <NamedItemRow
            key={item.id}
            item={item}
            onUpdate={(patch) => save(() => calls.update({ id: item.id, ...patch }))}
            actions={
              <RemoveButton
                label={`${uiTexts.common.remove}: ${item.name}`}
                question={{ title: item.name, body: removeQuestion, confirmLabel: uiTexts.common.remove }}
                onRemove={() => save(() => calls.remove({ id: item.id }))}
              />
            }
          />
        ))}
      >
        <AddNamedItemForm
          label={addLabel}
          onAdd={(item) => run(() => calls.create({ workspaceId, ...item }))}
        />
      </NamedItemList>
    </Section>
  );
}
