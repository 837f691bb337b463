import { type ReactNode, useEffect, useState } from 'react';
import './files.css';
import type { StoredFileView } from '../../../shared/records/files';
import { useAction } from '../../client/use-action';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../button';
import { EmptyState } from '../empty-state';
import { Icon } from '../icon';
import { PageViewer, viewerItems } from '../pages/page-viewer';
import { RenderWarnings } from '../pages/render-warnings';
import { PagesDialog } from '../pages/rendered-preview-dialog';
import { PrintButtons } from '../printing/print-buttons';
import { Skeleton } from '../skeleton';
import { isPasswordError, MAX_PDF_PAGES, type RenderedPdf, renderPdf } from './render-pdf';

interface FileActions {
  /** At the right end of the toolbar. */
  badge?: ReactNode;
  /** Saves the file outside the vault, without a question before. */
  onExport(): Promise<unknown>;
  onEdit?(): void;
}

interface FileViewerDialogProps extends FileActions {
  service: { view(file: { id: string }): Promise<StoredFileView> };
  fileId: string;
  onClose(): void;
}

/** One stored file as it would print. */
export function FileViewerDialog(props: FileViewerDialogProps) {
  // A query keeps its old answer until the new one comes: another file's pages must not stand there to be printed.
  return <FileViewer key={props.fileId} {...props} />;
}

function FileViewer({ service, fileId, onClose, ...actions }: FileViewerDialogProps) {
  const query = useQuery(() => service.view({ id: fileId }), fileId);
  return (
    <PagesDialog title={query.data?.title ?? uiTexts.pages.title} query={query} onClose={onClose}>
      {(file) => <FileView title={file.title} file={file} {...actions} />}
    </PagesDialog>
  );
}

/** How far the reading of a PDF has come; all absent until it is open. */
interface PdfState {
  /** While a print waits for its pages. */
  progress?: string;
  rendered?: RenderedPdf;
  problem?: 'locked' | 'damaged';
}

function useRenderedPdf(bytes: Uint8Array | undefined): PdfState {
  const [read, setRead] = useState<{ bytes: Uint8Array; state: PdfState }>();
  useEffect(() => {
    if (!bytes) return;
    const reading = new AbortController();
    const { signal } = reading;
    let state: PdfState = {};
    function report(next: PdfState): void {
      state = next;
      if (!signal.aborted) setRead({ bytes: bytes!, state });
    }
    const onProgress = (page: number, count: number) =>
      report({ ...state, progress: page < count ? uiTexts.pages.reading(page, count) : undefined });
    const onFailure = (error: unknown) => report({ problem: isPasswordError(error) ? 'locked' : 'damaged' });
    renderPdf(bytes, { onProgress, onFailure, signal }).then((rendered) => report({ rendered }), onFailure);
    return () => reading.abort();
  }, [bytes]);
  return read && read.bytes === bytes ? read.state : {};
}

function FileView({
  title,
  file,
  badge,
  onExport,
  onEdit,
}: FileActions & { title: string; file: StoredFileView }) {
  const texts = uiTexts.pages;
  const run = useAction();
  const pdf = useRenderedPdf(file.pdf);
  const rendered = file.rendered ?? pdf.rendered;
  const problem = pdf.problem ?? file.reason;
  return (
    <>
      <PrintButtons title={title} rendered={rendered}>
        <Button variant="secondary" onClick={() => run(onExport)}>
          {texts.exportFile}
        </Button>
        {onEdit && (
          <Button variant="secondary" onClick={() => onEdit()}>
            <Icon name="edit" />
            {uiTexts.common.edit}
          </Button>
        )}
        {pdf.progress && (
          <p role="status" className="muted figures">
            {pdf.progress}
          </p>
        )}
        {badge && <div className="file-view__badge">{badge}</div>}
      </PrintButtons>
      {problem && <EmptyState title={texts.problems[problem]} />}
      {!problem && !rendered && (
        <>
          <p role="status" className="muted">
            {uiTexts.common.loading}
          </p>
          <Skeleton />
        </>
      )}
      {rendered && (
        <>
          <RenderWarnings rendered={rendered} />
          {pdf.rendered?.isTruncated && <p className="page-warning">{texts.truncated(MAX_PDF_PAGES)}</p>}
          <PageViewer items={viewerItems(rendered.pages)} images={rendered.images} />
        </>
      )}
    </>
  );
}
