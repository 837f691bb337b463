/*
 * Draws a small badge with the initials of the display name and a border in the profile's colour.
 * When the name yields no initials, the empty result is falsy and a user icon takes their place.
 * The badge is hidden from assistive technology, so it conveys no name there.
 */
import type { Profile } from '@qor/core/account';
import { colorVar } from '@qor/core/colors';
import { initialsOf } from '@qor/core/text';
import './display.css';
import { classes } from './classes';
import { Icon } from './icon';

interface UserAvatarProps {
  profile: Pick<Profile, 'displayName' | 'color'>;
  /** May set another font size: the badge grows with it. */
  className?: string;
}

export function UserAvatar({ profile: { displayName, color }, className }: UserAvatarProps) {
  return (
    <span
      className={classes('user-avatar', className)}
      style={{ borderColor: colorVar(color) }}
      aria-hidden="true"
    >
      {initialsOf(displayName) || <Icon name="user" size={14} className="user-avatar__icon" />}
    </span>
  );
}
