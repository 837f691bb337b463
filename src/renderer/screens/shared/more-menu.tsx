import { useState } from 'react';
import './pickers.css';
import { classes } from '../../ui/classes';
import { Icon } from '../../ui/icon';
import type { IconName } from '../../ui/icons';
import { usePopover } from '../../ui/use-popover';

/** Reckoned per entry, in pixels, to find out whether the menu fits below its button. */
const MORE_MENU_ITEM_HEIGHT = 40;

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
  const [opensUpward, setOpensUpward] = useState(false);

  function toggle(button: HTMLElement): void {
    const { bottom } = button.getBoundingClientRect();
    setOpensUpward(bottom + items.length * MORE_MENU_ITEM_HEIGHT > innerHeight);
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
        <div className={classes('more-menu__items', opensUpward && 'more-menu__items--upward')}>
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
