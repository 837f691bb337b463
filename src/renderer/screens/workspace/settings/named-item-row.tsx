/*
 * Draws one list row whose name and colour are edited in place, with the caller's own controls at
 * its end. The row has no state and saves nothing itself: it reports an edit through onUpdate.
 */
import type { Color } from '@qor/core/colors';
import { MAX_NAME_LENGTH } from '@qor/core/limits';
import type { ReactNode } from 'react';
import './named-item-row.css';
import { uiTexts } from '../../../texts/ui-texts';
import { ColorPicker } from '../../../ui/color-picker';
import { CommitInput } from '../../../ui/commit-input';

export interface NamedItem {
  id: string;
  name: string;
  color: Color;
}

interface NamedItemRowProps {
  item: NamedItem;
  /**
   * Gets just the edited field: a rename gives { name: 'Draft' } without a color, so a caller can
   * spread it beside the id.
   */
  onUpdate(patch: Partial<Pick<NamedItem, 'name' | 'color'>>): unknown;
  /** At the right end. */
  actions: ReactNode;
}

/** Something of the workspace that has a name and a colour. Both save by themselves. */
export function NamedItemRow({ item: { name, color }, onUpdate, actions }: NamedItemRowProps) {
  return (
    <li className="named-item">
      <CommitInput
        required
        aria-label={uiTexts.common.name}
        maxLength={MAX_NAME_LENGTH}
        value={name}
        onCommit={(text) => onUpdate({ name: text })}
      />
      <ColorPicker value={color} onChange={(next) => onUpdate({ color: next })} />
      <div className="named-item__actions">{actions}</div>
    </li>
  );
}
