import { type ReactNode, useCallback, useRef, useState } from 'react';
import './ribbon.css';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import { Icon } from '../../ui/icon';
import type { IconName } from '../../ui/icons';
import { Select, TextInput } from '../../ui/inputs';
import { usePopover } from '../../ui/use-popover';

const MIN_SIZE = 4;
const SIZE_STEP = 0.25;
/** Pixels that a panel keeps from the window's edge, which leaves room for a scroll bar. */
const WINDOW_MARGIN = 40;

/** Row heights and column widths go in quarters. */
export const toQuarter = (size: number) => Math.round(size / SIZE_STEP) * SIZE_STEP;

interface RibbonProps {
  label: string;
  /** Disables the groups, not what stands below them. */
  isBusy: boolean;
  groups: ReactNode;
  children?: ReactNode;
}

export function Ribbon({ label, isBusy, groups, children }: RibbonProps) {
  return (
    <div role="toolbar" aria-label={label} className="ribbon">
      <fieldset className="ribbon__groups" disabled={isBusy}>
        {groups}
      </fieldset>
      {children}
    </div>
  );
}

export function RibbonGroup({ label, children }: { label: string; children: ReactNode }) {
  return (
    <fieldset className="ribbon-group" aria-label={label}>
      <div className="ribbon-group__tools">{children}</div>
      <span className="ribbon-group__label" aria-hidden="true">
        {label}
      </span>
    </fieldset>
  );
}

interface ToolProps {
  /** The accessible name and the tooltip. */
  label: string;
  onClick(): void;
  children: ReactNode;
}

export function ToolToggleButton({
  label,
  isPressed,
  onClick,
  children,
}: ToolProps & { isPressed: boolean }) {
  return (
    <button
      type="button"
      className="ribbon-tool"
      aria-label={label}
      title={label}
      aria-pressed={isPressed}
      onClick={() => onClick()}
    >
      {children}
    </button>
  );
}

export function SmallTextButton({
  label,
  isDisabled,
  onClick,
  children,
}: ToolProps & { isDisabled?: boolean }) {
  return (
    <button
      type="button"
      className="ribbon-tool ribbon-tool--text"
      aria-label={label}
      title={label}
      disabled={isDisabled}
      onClick={() => onClick()}
    >
      {children}
    </button>
  );
}

interface ToolbarDropdownProps {
  label: string;
  icon: ReactNode;
  /** Makes it a split button: the icon runs this, the arrow opens the panel. */
  onMain?(): void;
  /** Of the panel, as a CSS length. */
  width?: string;
  children(close: () => void): ReactNode;
}

export function ToolbarDropdown({ label, icon, onMain, width = '14rem', children }: ToolbarDropdownProps) {
  const { isOpen, setIsOpen, close, ref, onKeyDown } = usePopover();
  const keepInWindow = useCallback((panel: HTMLElement | null) => {
    if (!panel) return;
    const beyond = panel.getBoundingClientRect().right + WINDOW_MARGIN - innerWidth;
    if (beyond > 0) panel.style.left = `${-beyond}px`;
  }, []);

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: only listens for the key that closes the panel
    <div ref={ref} className="ribbon-dropdown" onKeyDown={onKeyDown}>
      {onMain && (
        <SmallTextButton label={label} onClick={onMain}>
          {icon}
        </SmallTextButton>
      )}
      <button
        type="button"
        className={classes('ribbon-tool', onMain && 'ribbon-tool--arrow')}
        aria-label={onMain ? uiTexts.sheet.more(label) : label}
        title={label}
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        {!onMain && icon}
        <Icon name="down" size={12} />
      </button>
      {isOpen && (
        <div ref={keepInWindow} className="ribbon-panel" style={{ width }}>
          {children(close)}
        </div>
      )}
    </div>
  );
}

interface MenuItemButtonProps {
  icon: ReactNode;
  text: string;
  /** The keys that do the same. */
  hint?: string;
  isDisabled?: boolean;
  role?: 'menuitem';
  onClick(): void;
}

export function MenuItemButton({ icon, text, hint, isDisabled, role, onClick }: MenuItemButtonProps) {
  return (
    <button type="button" role={role} className="ribbon-item" disabled={isDisabled} onClick={() => onClick()}>
      {icon}
      {text}
      {hint && <span className="ribbon-item__hint">{hint}</span>}
    </button>
  );
}

interface ToolbarMenuButtonProps<Key extends string> {
  label: string;
  icon: IconName;
  items: readonly { key: Key; icon: IconName; text: string; isDisabled?: boolean }[];
  onPick(key: Key): void;
  onMain?(): void;
}

export function ToolbarMenuButton<Key extends string>({
  label,
  icon,
  items,
  onPick,
  onMain,
}: ToolbarMenuButtonProps<Key>) {
  return (
    <ToolbarDropdown label={label} icon={<Icon name={icon} />} onMain={onMain}>
      {(close) =>
        items.map((item) => (
          <MenuItemButton
            key={item.key}
            icon={<Icon name={item.icon} />}
            text={item.text}
            isDisabled={item.isDisabled}
            onClick={() => {
              close();
              onPick(item.key);
            }}
          />
        ))
      }
    </ToolbarDropdown>
  );
}

interface PickSelectProps<Value extends string | number> {
  label: string;
  items: readonly (readonly [value: Value, text: string])[];
  onPick(value: Value): void;
}

interface ToolSelectProps<Value extends string | number> extends PickSelectProps<Value> {
  /** What is shown now; null shows `placeholder`, which can't be chosen. */
  value: Value | null;
  placeholder?: string;
  /** As a CSS length; without it the longest entry decides. */
  width?: string;
}

/** A select that shows the current one of several choices. */
export function ToolSelect<Value extends string | number>({
  label,
  items,
  value,
  placeholder,
  width,
  onPick,
}: ToolSelectProps<Value>) {
  return (
    <Select
      className="ribbon-input"
      style={{ width }}
      aria-label={label}
      title={label}
      value={value ?? ''}
      onChange={({ target }) => {
        const picked = items.find(([item]) => String(item) === target.value);
        if (picked) onPick(picked[0]);
      }}
    >
      {value === null && <option value="">{placeholder}</option>}
      {items.map(([item, text]) => (
        <option key={item} value={item}>
          {text}
        </option>
      ))}
    </Select>
  );
}

/** A select used as a menu: it goes back to its label after every choice. */
export function PickSelect<Value extends string>(props: PickSelectProps<Value>) {
  return <ToolSelect {...props} value={null} placeholder={props.label} />;
}

interface SizeInputProps {
  label: string;
  value: number;
  max: number;
  onCommit(size: number): void;
}

/** A row height or a column width. */
export function SizeInput(props: SizeInputProps) {
  return <TypedSize key={props.value} {...props} />;
}

function TypedSize({ label, value, max, onCommit }: SizeInputProps) {
  const [text, setText] = useState(String(toQuarter(value)));
  // Enter sends the focus back to the sheet, and leaving the input must not commit a second time.
  const isTyped = useRef(false);

  function commit(): void {
    if (!isTyped.current) return;
    isTyped.current = false;
    const size = Number(text);
    if (size >= MIN_SIZE && size <= max && Math.abs(size - value) >= SIZE_STEP) onCommit(size);
    // The new size comes back as `value`, unless the edit is refused or other lines are selected by then.
    setText(String(toQuarter(value)));
  }

  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: TextInput is the control
    <label className="ribbon-size">
      {label}
      <TextInput
        type="number"
        className="ribbon-input"
        min={MIN_SIZE}
        max={max}
        step="any"
        value={text}
        onChange={({ target }) => {
          isTyped.current = true;
          setText(target.value);
        }}
        onBlur={commit}
        onKeyDown={(event) => {
          if (event.key !== 'Enter') return;
          event.preventDefault();
          commit();
        }}
      />
    </label>
  );
}
