import { Variant } from '@jellybrick/dbus-next';
import type { TrayOptions } from '../../port';
import { BusObject } from './bus-object';

type Properties = Record<string, Variant>;
type MenuNode = [id: number, properties: Properties, children: Variant<MenuNode>[]];

const NODE = '(ia{sv}av)';
const REVISION = 1;
const CLICKED = 'clicked';

/** The menu of the tray icon, as the desktop asks for it: the root is 0, and the entries follow from 1. */
export class TrayMenu extends BusObject {
  readonly Version = 3;
  readonly Status = 'normal';
  readonly TextDirection = 'ltr';
  readonly IconThemePath: string[] = [];
  readonly #items: TrayOptions['items'];

  constructor(items: TrayOptions['items']) {
    super('com.canonical.dbusmenu');
    this.#items = items;
  }

  GetLayout(parent: number): [revision: number, node: MenuNode] {
    const children = this.#items.map((_, index) => new Variant(NODE, this.#node(index + 1)));
    return [REVISION, parent === 0 ? [0, this.#propertiesOf(0), children] : this.#node(parent)];
  }

  GetGroupProperties(ids: number[]): [id: number, properties: Properties][] {
    const wanted = ids.length > 0 ? ids : [0, ...this.#items.keys()].map((_, index) => index);
    return wanted.map((id) => [id, this.#propertiesOf(id)]);
  }

  GetProperty(id: number, name: string): Variant {
    return this.#propertiesOf(id)[name] ?? new Variant('s', '');
  }

  Event(id: number, event: string): void {
    const item = this.#items[id - 1];
    if (event === CLICKED && item && item !== 'separator') item.onClick();
  }

  EventGroup(events: [id: number, event: string][]): number[] {
    for (const [id, event] of events) this.Event(id, event);
    return [];
  }

  /** Nothing changes before the menu opens. */
  AboutToShow(): boolean {
    return false;
  }

  AboutToShowGroup(): [updated: number[], unknown: number[]] {
    return [[], []];
  }

  #node(id: number): MenuNode {
    return [id, this.#propertiesOf(id), []];
  }

  #propertiesOf(id: number): Properties {
    const item = this.#items[id - 1];
    if (id === 0) return { 'children-display': new Variant('s', 'submenu') };
    if (!item) return {};
    if (item === 'separator') return { type: new Variant('s', 'separator') };
    // An underscore would mark the next letter as its key.
    return { label: new Variant('s', item.label.replaceAll('_', '__')) };
  }
}

TrayMenu.configureMembers({
  properties: {
    Version: { signature: 'u', access: 'read' },
    Status: { signature: 's', access: 'read' },
    TextDirection: { signature: 's', access: 'read' },
    IconThemePath: { signature: 'as', access: 'read' },
  },
  methods: {
    GetLayout: { inSignature: 'iias', outSignature: `u${NODE}` },
    GetGroupProperties: { inSignature: 'aias', outSignature: 'a(ia{sv})' },
    GetProperty: { inSignature: 'is', outSignature: 'v' },
    Event: { inSignature: 'isvu' },
    EventGroup: { inSignature: 'a(isvu)', outSignature: 'ai' },
    AboutToShow: { inSignature: 'i', outSignature: 'b' },
    AboutToShowGroup: { inSignature: 'ai', outSignature: 'aiai' },
  },
});
