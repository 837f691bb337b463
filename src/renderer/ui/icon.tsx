import './display.css';
import { classes } from './classes';
import { ICON_PATHS, type IconName } from './icons';

interface IconProps {
  name: IconName;
  /** In pixels. */
  size?: number;
  isFilled?: boolean;
  className?: string;
}

export function Icon({ name, size = 16, isFilled = false, className }: IconProps) {
  const path = ICON_PATHS[name];
  if (!path) return null;
  return (
    <svg
      className={classes('icon', isFilled && 'icon--filled', className)}
      width={size}
      height={size}
      viewBox="0 0 24 24"
      aria-hidden="true"
    >
      <path d={path} />
    </svg>
  );
}
