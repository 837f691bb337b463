/*
 * Offers two actions at the foot of a task. Linking it to the focus waits for the answer, puts
 * that into the app state, closes the drawer and goes to the focus page. Deleting closes the
 * drawer and then asks for the removal.
 */
import { useNavigate } from 'react-router';
import { useAppState } from '../../../client/app-state';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { useAction } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Icon } from '../../../ui/icon';
import { useTaskActions } from '../use-task-actions';

export function TaskFooter({ taskId }: { taskId: string }) {
  const closeTask = useUiStore((state) => state.closeTask);
  const setFocus = useAppState((state) => state.setFocus);
  const { remove } = useTaskActions();
  const run = useAction();
  const navigate = useNavigate();

  const startFocus = () =>
    run(async () => {
      // If the link is rejected, nothing below runs: the drawer stays open and the page stays
      // where it is.
      setFocus(await ipcClient.focus.linkTask({ taskId }));
      closeTask();
      void navigate('/focus');
    });

  return (
    <footer className="drawer-footer">
      <Button variant="secondary" onClick={startFocus}>
        <Icon name="clock" />
        {uiTexts.task.startFocus}
      </Button>
      <Button
        variant="danger"
        onClick={() => {
          closeTask();
          void remove(taskId);
        }}
      >
        <Icon name="trash" />
        {uiTexts.task.delete}
      </Button>
    </footer>
  );
}
