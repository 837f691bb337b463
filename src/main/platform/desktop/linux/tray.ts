/*
 * Shows the program's icon in a Linux desktop's tray over the D-Bus session bus. The tray reads
 * the icon's state from an exported object and calls it back for clicks, while the menu is a
 * second object that the item only points to. One connection carries both and lives as long as the
 * icon: it is closed at once when the check finds no tray, and otherwise by `remove`.
 */
import { Variant } from '@jellybrick/dbus-next';
import type { Tray, TrayOptions } from '../../port';
import { type Bus, connectBus } from './bus';
import { BusObject } from './bus-object';
import { TrayMenu } from './tray-menu';

const WATCHER = 'org.kde.StatusNotifierWatcher';
const WATCHER_PATH = '/StatusNotifierWatcher';
const ITEM_PATH = '/StatusNotifierItem';
const MENU_PATH = '/MenuBar';

type Picture = [width: number, height: number, bytes: Buffer];

/** The icon as the desktop's tray asks for it. */
class TrayItem extends BusObject {
  readonly Category = 'ApplicationStatus';
  readonly Status = 'Active';
  readonly WindowId = 0;
  /**
   * False asks the desktop to call `Activate` on a click rather than just open the menu.
   */
  readonly ItemIsMenu = false;
  readonly Menu = MENU_PATH;
  readonly Id: string;
  readonly Title: string;
  readonly IconName: string;
  readonly ToolTip: [icon: string, pictures: Picture[], title: string, text: string];
  readonly #onClick: () => void;

  constructor({ icon, tooltip, onClick }: TrayOptions) {
    super('org.kde.StatusNotifierItem');
    this.Id = tooltip;
    this.Title = tooltip;
    this.IconName = icon;
    this.ToolTip = ['', [], tooltip, ''];
    this.#onClick = onClick;
  }

  Activate(): void {
    this.#onClick();
  }

  /** Also for a click with the middle button. */
  SecondaryActivate(): void {
    this.#onClick();
  }
}

// Names and signatures must match the class: `(sa(iiay)ss)` for `ToolTip` is an icon name, a list
// of pictures, a title and a text. The two numbers that come with a click are ignored by the
// methods.
TrayItem.configureMembers({
  properties: {
    Category: { signature: 's', access: 'read' },
    Id: { signature: 's', access: 'read' },
    Title: { signature: 's', access: 'read' },
    Status: { signature: 's', access: 'read' },
    WindowId: { signature: 'i', access: 'read' },
    IconName: { signature: 's', access: 'read' },
    ToolTip: { signature: '(sa(iiay)ss)', access: 'read' },
    ItemIsMenu: { signature: 'b', access: 'read' },
    Menu: { signature: 'o', access: 'read' },
  },
  methods: {
    Activate: { inSignature: 'ii' },
    SecondaryActivate: { inSignature: 'ii' },
  },
});

async function askForTray(bus: Bus): Promise<boolean> {
  // A running watcher isn't enough: without a registered host, nothing draws the icons it
  // collects.
  if (!(await bus.hasService(WATCHER))) return false;
  const properties = {
    destination: WATCHER,
    path: WATCHER_PATH,
    interface: 'org.freedesktop.DBus.Properties',
  };
  const [hasHost] = await bus.call(
    { ...properties, member: 'Get' },
    'ss',
    WATCHER,
    'IsStatusNotifierHostRegistered',
  );
  return hasHost instanceof Variant && hasHost.value === true;
}

/** Null where the desktop shows no icons of programs. */
export async function createTray(options: TrayOptions): Promise<Tray | null> {
  // The icon goes when its connection does.
  const bus = await connectBus('session');
  if (!bus) return null;
  const isShown = () => askForTray(bus).catch(() => false);
  if (!(await isShown())) {
    bus.messages.disconnect();
    return null;
  }
  const register = () =>
    bus.call(
      { destination: WATCHER, path: WATCHER_PATH, interface: WATCHER, member: 'RegisterStatusNotifierItem' },
      's',
      bus.messages.name,
    );
  // Both objects must be there before `register`, since the tray may read them as soon as it knows
  // the name.
  bus.messages.export(ITEM_PATH, new TrayItem(options));
  bus.messages.export(MENU_PATH, new TrayMenu(options.items));
  await register();
  // A desktop that starts anew has forgotten its icons.
  bus.listen('NameOwnerChanged', (_, name, __, owner) => {
    // `owner` is empty when the watcher has left the bus, so only its arrival registers the icon
    // again.
    if (name === WATCHER && owner) register().catch(() => {});
  });
  return { isShown, remove: () => bus.messages.disconnect() };
}
