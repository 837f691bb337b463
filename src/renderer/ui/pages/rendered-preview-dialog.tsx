import type { RenderedPages } from '@qor/office/page-model';
import type { ReactNode } from 'react';
import './pages.css';
import { type Query, useQuery } from '../../client/use-query';
import { Modal } from '../modal';
import { PrintButtons } from '../printing/print-buttons';
import { QueryView } from '../query-view';
import { Skeleton } from '../skeleton';
import { PageViewer, viewerItems } from './page-viewer';
import { RenderWarnings } from './render-warnings';

interface PagesDialogProps<Data> {
  title: string;
  query: Query<Data>;
  onClose(): void;
  /** Rows under each other; a viewer or a skeleton among them takes the height that is left. */
  children(data: Data): ReactNode;
}

/** The full-screen frame around pages that are being loaded. */
export function PagesDialog<Data>({ title, query, onClose, children }: PagesDialogProps<Data>) {
  return (
    <Modal title={title} placement="full" style={{ width: '95vw' }} onClose={onClose}>
      <div className="pages-dialog">
        <QueryView isOfRecord query={query} skeleton={<Skeleton />}>
          {children}
        </QueryView>
      </div>
    </Modal>
  );
}

interface RenderedPreviewDialogProps {
  title: string;
  load(): Promise<RenderedPages>;
  onClose(): void;
}

/** Any pages, to look at and to print. They follow the data while the dialog is open. */
export function RenderedPreviewDialog({ title, load, onClose }: RenderedPreviewDialogProps) {
  const query = useQuery(() => load(), title);
  return (
    <PagesDialog title={title} query={query} onClose={onClose}>
      {(rendered) => (
        <>
          <PrintButtons title={title} rendered={rendered} />
          <RenderWarnings rendered={rendered} />
          <PageViewer items={viewerItems(rendered.pages)} images={rendered.images} start="page" />
        </>
      )}
    </PagesDialog>
  );
}
