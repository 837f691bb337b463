import { useParams, useSearchParams } from 'react-router';
import './generation/generation.css';
import { ipcClient } from '../../client/ipc-client';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { QueryView } from '../../ui/query-view';
import { Skeleton } from '../../ui/skeleton';
import { useWorkspace } from '../workspace/workspace-context';
import { GenerateDocumentForm } from './generation/generate-document-form';
import type { GenerationSource } from './generation/use-generation';
import { BackLink, templatesPath } from './template-actions';

const texts = uiTexts.template;

/**
 * Makes a document of a template. The address may name a `sheet` to start with, a `task` that the document is for,
 * a document to start `from`, or one to `edit`.
 */
export function NewDocumentPage() {
  const workspace = useWorkspace();
  const templateId = useParams().templateId!;
  const [parameters] = useSearchParams();
  const [from, task, edit] = [parameters.get('from'), parameters.get('task'), parameters.get('edit')];
  const query = useQuery(
    () => loadNewDocument(templateId, from, task, edit),
    `${templateId}:${from}:${task}:${edit}`,
  );
  return (
    <div className="generation-page">
      {edit ? (
        <BackLink to={`/w/${workspace.id}/documents`}>{texts.backToDocuments}</BackLink>
      ) : (
        <BackLink to={templatesPath(workspace.id)} />
      )}
      <QueryView isOfRecord query={query} skeleton={<Skeleton style={{ height: '24rem' }} />}>
        {({ key, ...source }) => (
          <GenerateDocumentForm
            key={key}
            workspace={workspace}
            source={source}
            sheet={parameters.get('sheet')}
          />
        )}
      </QueryView>
    </div>
  );
}

/** The key tells one form from another; what is loaded again under the same key leaves the form as it is. */
async function loadNewDocument(
  id: string,
  from: string | null,
  taskId: string | null,
  edit: string | null,
): Promise<GenerationSource & { key: string }> {
  const documentId = edit || from;
  const [template, task, entered, edited] = await Promise.all([
    ipcClient.templates.get({ id }),
    taskId ? ipcClient.tasks.get({ id: taskId }).catch(() => null) : null,
    documentId ? ipcClient.templates.entered({ documentId }) : null,
    edit ? ipcClient.documents.get({ id: edit }) : null,
  ]);
  return { template, task, entered, edited, key: [id, documentId, taskId, edit].join(':') };
}
