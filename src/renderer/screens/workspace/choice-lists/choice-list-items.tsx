/*
 * Draws a numbered list of texts, each with buttons that move it up, move it down or remove it. It
 * keeps no state: a button hands `change` a function that works out the next items from those it
 * is given, not from the ones that were drawn.
 */
import { uiTexts } from '../../../texts/ui-texts';
import { IconButton } from '../../../ui/icon-button';
import { dropRepeatedClick } from '../../shared/drop-repeated-click';
import { moved } from '../../shared/moved';

interface ChoiceListItemsProps {
  label: string;
  /** No text stands in it twice. */
  items: readonly string[];
  /**
   * The updates find their item by its text, not by its index, so they still hit the right one if
   * the order has changed since the last render.
   */
  change(next: (items: string[]) => string[]): unknown;
}

/**
 * A text is both the React key and what removal filters by, so a duplicate would vanish along with
 * its twin.
 */
export function ChoiceListItems({ label, items, change }: ChoiceListItemsProps) {
  return (
    <ol className="choice-list-items" aria-label={label} onClickCapture={dropRepeatedClick}>
      {items.map((item, index) => (
        <li key={item} className="choice-list-items__item">
          <span className="choice-list-items__number">{index + 1}</span>
          <span className="choice-list-items__text one-line" title={item}>
            {item}
          </span>
          <IconButton
            icon="up"
            label={uiTexts.choiceList.moveUp(item)}
            disabled={index === 0}
            onClick={() => change((now) => moved(now, item, -1))}
          />
          <IconButton
            icon="down"
            label={uiTexts.choiceList.moveDown(item)}
            disabled={index === items.length - 1}
            onClick={() => change((now) => moved(now, item, 1))}
          />
          <IconButton
            icon="close"
            label={uiTexts.choiceList.removeItem(item)}
            onClick={() => change((now) => now.filter((other) => other !== item))}
          />
        </li>
      ))}
    </ol>
  );
}
