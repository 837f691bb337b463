/*
 * Renders a section that is named by its own heading for assistive technology, or left unnamed
 * when it has no title.
 */
import { type ComponentProps, type ReactNode, useId } from 'react';
import './display.css';
import { classes } from './classes';

/**
 * The native title is a plain string for a tooltip; here it may be any node.
 */
interface SectionProps extends Omit<ComponentProps<'section'>, 'title'> {
  title?: ReactNode;
  /** At the right end of the title's row. */
  actions?: ReactNode;
}

/**
 * Actions are shown only along with a title, whose row they share.
 */
export function Section({ title, actions, className, children, ...rest }: SectionProps) {
  const titleId = useId();
  return (
    <section
      className={classes('section', className)}
      aria-labelledby={title ? titleId : undefined}
      {...rest}
    >
      {title && (
        <header className="section__header">
          <h2 id={titleId} className="section__title">
            {title}
          </h2>
          {actions && <div className="section__actions">{actions}</div>}
        </header>
      )}
      {children}
    </section>
  );
}
