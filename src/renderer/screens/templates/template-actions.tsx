/*
 * Holds what several template screens share: the path of the library, the link back to it, the
 * actions on one template and the choice of its state. The actions go through `run` and report in
 * a toast, which also carries the follow-up: opening a copy or undoing a removal. The select saves
 * by itself unless its owner takes the choice over.
 */
import type { ComponentProps } from 'react';
import { useNavigate } from 'react-router';
import type { TemplateListItem } from '../../../shared/records/templates';
import './templates.css';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useAction, useSave } from '../../client/use-action';
import { uiTexts } from '../../texts/ui-texts';
import { Icon } from '../../ui/icon';
import { Link } from '../../ui/link';
import { SavedSelect } from '../../ui/saved-select';

const texts = uiTexts.template;

/** The library of a workspace; the screens of one template lie below it. */
export function templatesPath(workspaceId: string): string {
  return `/w/${workspaceId}/templates`;
}

export function BackLink({ to, children = texts.back }: { to: string; children?: string }) {
  return (
    <Link to={to} className="back-link">
      <Icon name="left" />
      {children}
    </Link>
  );
}

/** `base` is the path of the library. */
export function useTemplateActions(base: string) {
  const run = useAction();
  const navigate = useNavigate();
  const showToast = useUiStore((state) => state.showToast);
  return {
    // The user stays on the current screen; the copy is opened from the toast, by the id that the
    // call returned.
    duplicate: ({ id }: { id: string }) =>
      run(async () => {
        const copy = await ipcClient.templates.duplicate({ id });
        const action = { label: texts.design, run: () => navigate(`${base}/${copy.id}`) };
        showToast({ text: texts.duplicated, action });
      }),
    remove: ({ id }: { id: string }) =>
      run(async () => {
        // Its designer is left first, or that would load a template that is gone.
        await navigate(base);
        await ipcClient.templates.remove({ id });
        const action = {
          label: uiTexts.common.undo,
          // The undo starts after the removal has ended, so it needs a `run` of its own for its
          // errors to be handled like those of the other actions.
          run: () => run(() => ipcClient.templates.restore({ id })),
        };
        showToast({ text: texts.deleted, action });
      }),
  };
}

interface TemplateStateSelectProps extends Omit<ComponentProps<'select'>, 'value' | 'onChange'> {
  /**
   * `isReady` changes just the wording: an active template that is not ready is shown as one to be
   * used later.
   */
  template: Pick<TemplateListItem, 'id' | 'isActive' | 'isReady'>;
  /** Takes the choice, which otherwise is saved at once. */
  onChange?(isActive: boolean): void;
}

export function TemplateStateSelect({ template, onChange, ...rest }: TemplateStateSelectProps) {
  const save = useSave();
  // Used when no `onChange` is given. With one, nothing is saved here and the owner has to keep
  // the choice.
  const update = (isActive: boolean) => save(() => ipcClient.templates.update({ id: template.id, isActive }));
  return (
    <SavedSelect
      value={template.isActive ? 'active' : 'stopped'}
      onChange={(state) => (onChange ?? update)(state === 'active')}
      {...rest}
    >
      <option value="active">{template.isReady ? texts.inUse : texts.inUseLater}</option>
      <option value="stopped">{texts.stopped}</option>
    </SavedSelect>
  );
}
