/*
 * Fetches the template that the route names and hands it to the batch form. A template that is not
 * both ready and active gets an empty state in its place. The form is keyed by the template's id,
 * so another template mounts a form of its own.
 */
import { useParams } from 'react-router';
import './batch/batch.css';
import { ipcClient } from '../../client/ipc-client';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { EmptyState } from '../../ui/empty-state';
import { QueryView } from '../../ui/query-view';
import { Skeleton } from '../../ui/skeleton';
import { useWorkspace } from '../workspace/workspace-context';
import { BatchGenerateForm } from './batch/batch-generate-form';
import { BackLink, templatesPath } from './template-actions';

/** Makes many documents of one template, each of one row of a table. */
export function BatchGeneratePage() {
  const workspace = useWorkspace();
  // The exclamation mark checks nothing at run time: the route that shows this page must have a
  // templateId parameter.
  const id = useParams().templateId!;
  const query = useQuery(() => ipcClient.templates.get({ id }), id);
  return (
    <div className="batch-page">
      <BackLink to={templatesPath(workspace.id)} />
      <QueryView isOfRecord query={query} skeleton={<Skeleton style={{ height: '24rem' }} />}>
        {(template) =>
          template.isReady && template.isActive ? (
            <BatchGenerateForm key={template.id} template={template} />
          ) : (
            <EmptyState title={uiTexts.template.notReady} hint={uiTexts.template.stoppedHint} />
          )
        }
      </QueryView>
    </div>
  );
}
