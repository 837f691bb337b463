/*
 * A dialog for choosing the template from which a task gets a new document. It loads the templates
 * of the task's workspace and offers those that are ready and active, or, if there are none, ways
 * to add or look at templates. Nothing is created here: each choice closes the dialog and the task
 * and goes on to a page under the workspace's templates, with the rest of the address saying what
 * to do there.
 */
import { matchesSearch } from '@qor/core/text';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import type { TaskRecord } from '../../../shared/records/tasks';
import type { TemplateListItem } from '../../../shared/records/templates';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { Button, type ButtonVariant } from '../../ui/button';
import { EmptyState } from '../../ui/empty-state';
import { Icon } from '../../ui/icon';
import { Modal } from '../../ui/modal';
import { QueryView } from '../../ui/query-view';
import { SearchInput } from '../../ui/search-input';

/** Fewer templates are found by looking. */
const TEMPLATE_SEARCH_FROM = 6;

/**
 * A workspace with fewer than six usable templates therefore gets a plain list without a search
 * field.
 */
const texts = uiTexts.document;

interface ChooseTemplateDialogProps {
  /**
   * The id goes into the address and the workspace decides which templates are listed; no more of
   * the task is needed.
   */
  task: Pick<TaskRecord, 'id' | 'workspaceId'>;
  onClose(): void;
}

/** Leads to the page that fills a template in; the new document will belong to the task. */
export function ChooseTemplateDialog({ task, onClose }: ChooseTemplateDialogProps) {
  const { workspaceId } = task;
  const closeTask = useUiStore((state) => state.closeTask);
  const navigate = useNavigate();
  // The filter runs inside the query, so a workspace whose templates are all unready or inactive
  // counts as having none and gets the empty state. The workspace id is the key, so another
  // workspace means another request.
  const query = useQuery(async () => {
    const templates = await ipcClient.templates.list({ workspaceId });
    return templates.filter(({ isReady, isActive }) => isReady && isActive);
  }, workspaceId);

  // `rest` is put straight after the path and must bring its own `/` or `?`. For the workspace
  // `office`, `?add=1` gives `/w/office/templates?add=1`, and a template `t1` chosen for the task
  // `k1` gives `/w/office/templates/t1/new?task=k1`.
  function goToTemplates(rest = ''): void {
    // The dialog and the task are closed first, so that neither is left open over the page that
    // follows.
    onClose();
    closeTask();
    void navigate(`/w/${workspaceId}/templates${rest}`);
  }

  // The same button is the main action when there are no templates and a secondary one below the
  // list, so only its variant differs.
  const addButton = (variant: ButtonVariant) => (
    <Button variant={variant} onClick={() => goToTemplates('?add=1')}>
      <Icon name="plus" />
      {texts.addTemplate}
    </Button>
  );

  return (
    <Modal title={texts.chooseTemplate} placement="top" onClose={onClose}>
      <QueryView query={query}>
        {(templates) =>
          templates.length === 0 ? (
            <EmptyState title={texts.noTemplates}>
              {addButton('primary')}
              <Button variant="secondary" onClick={() => goToTemplates()}>
                {texts.openTemplates}
              </Button>
            </EmptyState>
          ) : (
            <div className="document-pick">
              <TemplateChoices
                templates={templates}
                onChoose={(id) => goToTemplates(`/${id}/new?task=${task.id}`)}
              />
              <div className="document-pick__footer">
                <span className="muted">{texts.templateMissing}</span>
                {addButton('secondary')}
              </div>
            </div>
          )
        }
      </QueryView>
    </Modal>
  );
}

interface TemplateChoicesProps {
  templates: readonly TemplateListItem[];
  onChoose(templateId: string): void;
}

/**
 * Filters what it was given without another request, by the name of a template or of its type.
 */
function TemplateChoices({ templates, onChoose }: TemplateChoicesProps) {
  const [search, setSearch] = useState('');
  // Counts all templates and not those that match, so the field doesn't vanish while typing
  // narrows the list.
  const hasSearch = templates.length >= TEMPLATE_SEARCH_FROM;
  // Without a search field everything is kept. Should the list shrink from six to five while a
  // search is set, that text could no longer be seen or cleared and must not hide anything.
  const kept = templates.filter(
    ({ name, typeName }) => !hasSearch || matchesSearch(search, [name, typeName]),
  );
  // The line below a name leaves out a missing type, so it reads `Word` and not ` · Word`. Any
  // format other than `docx` is shown as Excel.
  return (
    <>
      {hasSearch && (
        <SearchInput autoFocus label={texts.searchTemplates} value={search} onChange={setSearch} />
      )}
      {kept.length === 0 ? (
        <p className="muted">{texts.noTemplateMatch}</p>
      ) : (
        <ul className="document-pick__list">
          {kept.map(({ id, name, typeName, format }) => (
            <li key={id} className="record-row">
              <button type="button" className="record-row__open" onClick={() => onChoose(id)}>
                <span className="record-row__text">
                  <span className="record-row__title one-line">{name}</span>
                  <span className="record-row__context">
                    {[typeName, format === 'docx' ? 'Word' : 'Excel'].filter(Boolean).join(' · ')}
                  </span>
                </span>
              </button>
            </li>
          ))}
        </ul>
      )}
    </>
  );
}
