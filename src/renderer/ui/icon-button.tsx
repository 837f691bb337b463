import type { ComponentProps } from 'react';
import './controls.css';
import { PlainButton } from './button';
import { classes } from './classes';
import { Icon } from './icon';
import type { IconName } from './icons';

interface IconButtonProps extends ComponentProps<'button'> {
  icon: IconName;
  /** What it does: its accessible name and its tooltip. */
  label: string;
  /** Of the icon, in pixels. */
  size?: number;
  isFilled?: boolean;
}

export function IconButton({ icon, label, size, isFilled, className, ...rest }: IconButtonProps) {
  return (
    <PlainButton className={classes('icon-button', className)} aria-label={label} title={label} {...rest}>
      <Icon name={icon} size={size} isFilled={isFilled} />
    </PlainButton>
  );
}
