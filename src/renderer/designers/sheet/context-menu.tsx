/*
 * Shows the sheet's commands as a popup menu at a given place and runs the one that is picked.
 * `SheetContextMenu` chooses and groups the commands; `PopupMenu` draws them, keeps itself inside
 * the window and handles focus, keys and closing. It holds no open state: it asks through
 * `onClose`, and the parent has to remove it.
 */
import { clamp } from '@qor/core/numbers';
import { Fragment, type KeyboardEvent, useEffect, useLayoutEffect, useRef } from 'react';
import { useLatest } from '../../client/use-latest';
import { uiTexts } from '../../texts/ui-texts';
import { Icon } from '../../ui/icon';
import { MenuItemButton } from '../ribbon/controls';
import type { SheetCommand, SheetCommandName, SheetCommands } from './commands';

/** Pixels that the menu keeps from every edge of the window. */
const WINDOW_MARGIN = 4;

/**
 * The order on screen. The icon of a group's first command is also its React key, so no two groups
 * may start with the same icon.
 */
const GROUPS: readonly SheetCommandName[][] = [
  ['cut', 'copy', 'paste', 'pasteValues', 'pasteFormats'],
  ['rowsAbove', 'rowsBelow', 'columnsLeft', 'columnsRight'],
  ['deleteRows', 'deleteColumns'],
  ['clear', 'clearFormats', 'clearAll'],
];

export interface MenuPlace {
  x: number;
  y: number;
}

interface MenuProps {
  place: MenuPlace;
  onClose(): void;
}

export function SheetContextMenu({ commands, ...menu }: MenuProps & { commands: SheetCommands }) {
  // Only one of the two is shown. For a single unmerged cell that is a disabled `merge`.
  const merging = commands.unmerge.isDisabled ? commands.merge : commands.unmerge;
  const groups = GROUPS.map((names) => names.map((name) => commands[name]));
  return <PopupMenu groups={[...groups, [merging]]} {...menu} />;
}

function PopupMenu({ place, groups, onClose }: MenuProps & { groups: readonly SheetCommand[][] }) {
  const ref = useRef<HTMLDivElement>(null);
  const latestOnClose = useLatest(onClose);

  // Runs before the browser paints, since the menu's size is known only once it is rendered. In a
  // window 1000 wide, a menu of 200 asked for at 900 goes to 796. The focus lets the arrow keys
  // work at once; a new `place` object takes it back from an item.
  useLayoutEffect(() => {
    const menu = ref.current!;
    menu.style.left = `${clamp(place.x, WINDOW_MARGIN, innerWidth - menu.offsetWidth - WINDOW_MARGIN)}px`;
    menu.style.top = `${clamp(place.y, WINDOW_MARGIN, innerHeight - menu.offsetHeight - WINDOW_MARGIN)}px`;
    menu.focus({ preventScroll: true });
  }, [place]);

  useEffect(() => {
    const close = () => latestOnClose.current();
    function closeFromOutside({ target }: MouseEvent): void {
      if (!ref.current?.contains(target as Node)) close();
    }
    // Capturing, so that a press closes the menu even where the element under it stops the event.
    document.addEventListener('mousedown', closeFromOutside, true);
    window.addEventListener('blur', close);
    return () => {
      document.removeEventListener('mousedown', closeFromOutside, true);
      window.removeEventListener('blur', close);
    };
  }, [latestOnClose]);

  function onKeyDown(event: KeyboardEvent): void {
    const items = [...event.currentTarget.querySelectorAll<HTMLElement>('button:enabled')];
    // This is -1 while the menu itself has the focus. Then ArrowDown goes to item 0 and ArrowUp,
    // through `at(-1)`, to the last; both also wrap around at the ends.
    const current = items.indexOf(event.target as HTMLElement);
    if (event.key === 'ArrowDown') items[(current + 1) % items.length]!.focus();
    else if (event.key === 'ArrowUp') items.at(Math.max(current, 0) - 1)!.focus();
    else if (event.key === 'Escape' || event.key === 'Tab') onClose();
    else return;
    // Keys not handled above have returned already, so Enter and Space still press the focused
    // button.
    event.preventDefault();
  }

  return (
    <div
      ref={ref}
      role="menu"
      aria-label={uiTexts.sheet.menu}
      className="popup-menu"
      tabIndex={-1}
      onKeyDown={onKeyDown}
      onContextMenu={(event) => event.preventDefault()}
    >
      {groups.map((items, index) => (
        <Fragment key={items[0]!.icon}>
          {index > 0 && <hr className="popup-menu__rule" />}
          {items.map(({ icon, onPick, ...item }) => (
            <MenuItemButton
              key={item.text}
              role="menuitem"
              icon={<Icon name={icon} />}
              {...item}
              onClick={() => {
                // Closing comes first, so that whatever the command does to the focus or the state
                // comes after it.
                onClose();
                onPick();
              }}
            />
          ))}
        </Fragment>
      ))}
    </div>
  );
}
