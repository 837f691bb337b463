import { useState } from 'react';
import './pickers.css';
import { classes } from '../../ui/classes';
import { Icon } from '../../ui/icon';
import type { IconName } from '../../ui/icons';
import { usePopover } from '../../ui/use-popover';

/** Reckoned per entry, in pixels, to find out whether the menu fits below its button. */
const MORE_MENU_ITEM_HEIGHT = 40;
/** What stays free between the button, the menu and the edge of the window. */
const MORE_MENU_GAPS = 8;

export interface MoreMenuItem {
  label: string;
  icon: IconName;
  onSelect(): void;
  isDanger?: boolean;
}

interface MoreMenuProps {
  /** What the menu holds: the button's accessible name and its tooltip. */
  label: string;
  /** Stands beside the button's icon. */
  text?: string;
  /** An entry that doesn't apply may be false or null. */
  items: readonly (MoreMenuItem | false | null)[];
  className?: string;
}

/** The further actions of a list, a card or a dialog. */
export function MoreMenu({ label, text, items, className }: MoreMenuProps) {
  const { isOpen, setIsOpen, close, ref, onKeyDown } = usePopover();
  const [{ opensUpward, maxHeight }, setPlace] = useState({ opensUpward: false, maxHeight: 0 });

  /** Where it fits neither below nor above, it scrolls on the side that has more room. */
  function toggle(button: HTMLElement): void {
    const { top, bottom } = button.getBoundingClientRect();
    const below = innerHeight - bottom;
    const opensUpward = items.length * MORE_MENU_ITEM_HEIGHT > below && top > below;
    setPlace({ opensUpward, maxHeight: (opensUpward ? top : below) - MORE_MENU_GAPS });
    setIsOpen(!isOpen);
  }

  function select({ onSelect }: MoreMenuItem): void {
    close();
    // A dialog that the action opens gives the focus back to where it was.
    ref.current!.querySelector('button')!.focus();
    onSelect();
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only listens for the key that closes the menu
    <div ref={ref} className={classes('more-menu', className)} onKeyDown={onKeyDown}>
      <button
        type="button"
        className={classes('more-menu__toggle', text && 'more-menu__toggle--text')}
        aria-label={label}
        title={label}
        aria-expanded={isOpen}
        onClick={({ currentTarget }) => toggle(currentTarget)}
      >
        <Icon name="more" size={18} />
        {text}
      </button>
      {isOpen && (
        <div
          className={classes('more-menu__items', opensUpward && 'more-menu__items--upward')}
          style={{ maxHeight }}
        >
          {items.map(
            (item) =>
              item && (
                <button
                  key={item.label}
                  type="button"
                  className={classes('more-menu__item', item.isDanger && 'more-menu__item--danger')}
                  onClick={() => select(item)}
                >
                  <Icon name={item.icon} />
                  {item.label}
                </button>
              ),
          )}
        </div>
      )}
    </div>
  );
}
