import type { ReactNode } from 'react';
import './pickers.css';

interface ToggleChipProps {
  isOn: boolean;
  onClick(): void;
  children: ReactNode;
}

/** One of several choices that can be on at the same time. */
export function ToggleChip({ isOn, onClick, children }: ToggleChipProps) {
  return (
    <button type="button" aria-pressed={isOn} className="toggle-chip" onClick={onClick}>
      {children}
    </button>
  );
}
