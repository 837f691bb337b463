import type { ReactNode } from 'react';
import './display.css';

interface EmptyStateProps {
  title: string;
  hint?: ReactNode;
  /** As a rule one or two buttons. */
  children?: ReactNode;
}

export function EmptyState({ title, hint, children }: EmptyStateProps) {
  return (
    <div className="empty-state">
      <p className="empty-state__title">{title}</p>
      {hint && <p className="empty-state__hint">{hint}</p>}
      {children && <div className="empty-state__actions">{children}</div>}
    </div>
  );
}
