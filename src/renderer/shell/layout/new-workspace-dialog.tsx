import type { Color } from '@qor/core/colors';
import { MAX_NAME_LENGTH } from '@qor/core/limits';
import { CREATABLE_WORKSPACE_KINDS } from '@qor/core/workspaces';
import { type FormEvent, useState } from 'react';
import { useNavigate } from 'react-router';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useBusy } from '../../client/use-busy';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { ColorPicker } from '../../ui/color-picker';
import { Field } from '../../ui/field';
import { Select, TextInput } from '../../ui/inputs';
import { Modal } from '../../ui/modal';
import '../../ui/overlays.css';

type CreatableKind = (typeof CREATABLE_WORKSPACE_KINDS)[number];

function NewWorkspaceForm({ onCreated }: { onCreated?(): void }) {
  const navigate = useNavigate();
  const [name, setName] = useState('');
  const [kind, setKind] = useState<CreatableKind>(CREATABLE_WORKSPACE_KINDS[0]);
  const [color, setColor] = useState<Color>('teal');
  const [isBusy, whileBusy] = useBusy();

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault();
    await whileBusy(async () => {
      const { id } = await ipcClient.workspaces.create({ name, kind, color });
      await useAppState.getState().refreshWorkspaces();
      onCreated?.();
      await navigate(`/w/${id}/list`);
    });
  }

  return (
    <form className="dialog-form" onSubmit={submit}>
      <Field label={uiTexts.common.name}>
        <TextInput
          autoFocus
          required
          maxLength={MAX_NAME_LENGTH}
          placeholder={uiTexts.workspace.namePlaceholder}
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
      </Field>
      <Field label={uiTexts.workspace.kind}>
        <Select value={kind} onChange={({ target }) => setKind(target.value as CreatableKind)}>
          {CREATABLE_WORKSPACE_KINDS.map((choice) => (
            <option key={choice} value={choice}>
              {uiTexts.workspace.kinds[choice]}
            </option>
          ))}
        </Select>
      </Field>
      <ColorPicker value={color} onChange={setColor} />
      <Button type="submit" disabled={isBusy}>
        {uiTexts.workspace.create}
      </Button>
    </form>
  );
}

export function NewWorkspaceDialog() {
  const closeDialog = useUiStore((state) => state.closeDialog);
  return (
    <Modal title={uiTexts.nav.newWorkspace} onClose={closeDialog}>
      <NewWorkspaceForm onCreated={closeDialog} />
    </Modal>
  );
}
