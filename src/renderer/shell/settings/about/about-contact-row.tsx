/*
 * Draws one line of contact details, with buttons to copy and open it if it has an action.
 */
import { ipcClient } from '../../../client/ipc-client';
import { useAction } from '../../../client/use-action';
import { Button } from '../../../ui/button';
import { CopyValueButton } from '../../../ui/copy-value-button';
import { Icon } from '../../../ui/icon';
import type { IconName } from '../../../ui/icons';
import './about-contact-row.css';

export interface AboutContactRowProps {
  icon: IconName;
  label: string;
  value: string;
  /** The main process knows the address; the window only says which. */
  action?: { kind: 'email' | 'zalo' | 'website'; text: string };
}

/**
 * `value` is for reading and copying; opening sends only `action.kind`, so changing the displayed
 * text can't change what is opened. The full value is also the tooltip, for when the single line
 * is too narrow. A row without `action` loses both buttons.
 */
export function AboutContactRow({ icon, label, value, action }: AboutContactRowProps) {
  const run = useAction();
  return (
    <li className="about-contact">
      <span className="about-contact__icon">
        <Icon name={icon} size={18} />
      </span>
      <div className="about-contact__text">
        <p className="muted small">{label}</p>
        <p className="one-line" title={value}>
          {value}
        </p>
      </div>
      {action && (
        <>
          <CopyValueButton value={value} label={label} />
          <Button variant="secondary" onClick={() => run(() => ipcClient.about.open({ kind: action.kind }))}>
            <Icon name="external" />
            {action.text}
          </Button>
        </>
      )}
    </li>
  );
}
