/*
 * Draws one figure with its label and icon, and a note and a bar where they are given.
 */
import './stat-tile.css';
import { classes } from '../../../ui/classes';
import { Icon } from '../../../ui/icon';
import type { IconName } from '../../../ui/icons';

interface StatTileProps {
  icon: IconName;
  label: string;
  value: string | number;
  note?: string | null;
  /** Something to look into. */
  isAlert?: boolean;
  /** Percent; more than 100 fills the bar. */
  progress?: number | null;
}

/**
 * A progress of null leaves the bar out, while 0 draws an empty one. The width is capped, so 125
 * fills the track at 100% instead of running over it.
 */
export function StatTile({ icon, label, value, note, isAlert = false, progress = null }: StatTileProps) {
  return (
    <div className={classes('stat-tile', isAlert && 'stat-tile--alert')}>
      <p className="stat-tile__label">{label}</p>
      <p className="stat-tile__value">
        {value}
        <span className="stat-tile__icon">
          <Icon name={icon} />
        </span>
      </p>
      {progress !== null && (
        <span className="stat-tile__track">
          <span className="stat-tile__fill" style={{ width: `${Math.min(100, progress)}%` }} />
        </span>
      )}
      {note && <p className="stat-tile__note">{note}</p>}
    </div>
  );
}
