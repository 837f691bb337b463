import { type DragEvent, useState } from 'react';

const TASK_TYPE = 'application/x-qor-task';

export function startTaskDrag({ dataTransfer }: DragEvent, taskId: string): void {
  dataTransfer.setData(TASK_TYPE, taskId);
  dataTransfer.effectAllowed = 'move';
}

/** Until the drop only the type of what is dragged can be read. */
const carriesTask = ({ dataTransfer }: DragEvent) => dataTransfer.types.includes(TASK_TYPE);

/**
 * Makes an element a place to drop a task on. Of places that lie inside each other only the inner one takes the
 * drop; `isOver` is true for both until then.
 */
export function useTaskDrop(onDrop: (taskId: string) => void) {
  const [isOver, setIsOver] = useState(false);

  function accept(event: DragEvent): void {
    if (!carriesTask(event)) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'move';
    setIsOver(true);
  }

  const dropProps = {
    // A task that is let go the moment it arrives was never dragged over anything.
    onDragEnter: accept,
    onDragOver: accept,
    /** Comes also on the way from one child to the next. */
    onDragLeave({ currentTarget, relatedTarget }: DragEvent) {
      if (!currentTarget.contains(relatedTarget as Node | null)) setIsOver(false);
    },
    onDropCapture: () => setIsOver(false),
    onDrop(event: DragEvent) {
      if (!carriesTask(event)) return;
      event.preventDefault();
      event.stopPropagation();
      const taskId = event.dataTransfer.getData(TASK_TYPE);
      if (taskId) onDrop(taskId);
    },
  };
  return { isOver, dropProps };
}
