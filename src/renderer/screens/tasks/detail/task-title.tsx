import { MAX_TITLE_LENGTH } from '@qor/core/documents';
import './task-title.css';
import { uiTexts } from '../../../texts/ui-texts';
import { CommitInput } from '../../../ui/commit-input';
import type { UpdateTask } from './task-detail';

/** One paragraph that is as high as it needs: long titles are read here. */
export function TaskTitle({ title, update }: { title: string; update: UpdateTask }) {
  return (
    <CommitInput
      as="textarea"
      required
      rows={1}
      className="task-title"
      aria-label={uiTexts.task.title}
      maxLength={MAX_TITLE_LENGTH}
      value={title}
      onKeyDown={(event) => {
        if (event.key === 'Enter') event.preventDefault();
      }}
      // A pasted text may have lines.
      onCommit={(text) => update({ title: text.replace(/\s*\n\s*/g, ' ') })}
    />
  );
}
