import { type ReactNode, useId } from 'react';
import '../tasks.css';
import { classes } from '../../../ui/classes';

interface DetailSectionProps {
  title: string;
  /** The title looks like the caption of a field. */
  isSmall?: boolean;
  /** At the right end of the title's row. */
  aside?: ReactNode;
  children: ReactNode;
}

export function DetailSection({ title, isSmall = false, aside, children }: DetailSectionProps) {
  const titleId = useId();
  return (
    <section
      aria-labelledby={titleId}
      className={classes('detail-section', isSmall && 'detail-section--small')}
    >
      <header className="detail-section__header">
        <h3 id={titleId} className="detail-section__title">
          {title}
        </h3>
        {aside}
      </header>
      {children}
    </section>
  );
}
