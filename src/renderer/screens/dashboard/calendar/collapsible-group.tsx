import { type ReactNode, useState } from 'react';
import './collapsible-group.css';
import { Icon } from '../../../ui/icon';

interface CollapsibleGroupProps {
  title: string;
  /** Holds until the user opens or closes the group. */
  isOpenAtFirst: boolean;
  children: ReactNode;
}

/** Draws what it holds only while it is open: that may be hundreds of rows. */
export function CollapsibleGroup({ title, isOpenAtFirst, children }: CollapsibleGroupProps) {
  const [choice, setChoice] = useState<boolean | null>(null);
  const isOpen = choice ?? isOpenAtFirst;
  return (
    <section>
      <h3>
        <button
          type="button"
          className="collapsible-group__toggle"
          aria-expanded={isOpen}
          onClick={() => setChoice(!isOpen)}
        >
          <Icon name={isOpen ? 'down' : 'right'} size={14} />
          {title}
        </button>
      </h3>
      {isOpen && children}
    </section>
  );
}
