/*
 * Draws a print and a save-as-PDF button for a set of pages, and the dialog that belongs to the
 * one pressed. One state value names the open dialog, so the two exclude each other. The PDF is
 * saved from here after a confirmation, while printing is left to the print dialog.
 */
import { type ReactNode, useState } from 'react';
import './printing.css';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../button';
import { ConfirmDialog } from '../confirm-dialog';
import { Icon } from '../icon';
import { PrintDialog } from './print-dialog';
import { type Printable, usePrinting } from './print-job';

interface PrintButtonsProps {
  /** Names the print job and the PDF file. */
  title: string;
  rendered: Printable | null | undefined;
  /** More buttons for the same row. */
  children?: ReactNode;
}

export function PrintButtons({ title, rendered, children }: PrintButtonsProps) {
  const texts = uiTexts.pages;
  const { isBusy, savePdf } = usePrinting();
  const [dialog, setDialog] = useState<'print' | 'pdf' | null>(null);
  // An empty list of pages counts like nothing loaded: both buttons are disabled and an open
  // dialog is no longer drawn. So PrintDialog gets at least one page.
  const printable = rendered?.pages.length ? rendered : null;
  const close = () => setDialog(null);
  return (
    <div className="print-buttons">
      <Button disabled={isBusy || !printable} onClick={() => setDialog('print')}>
        <Icon name="print" />
        {texts.print}
      </Button>
      <Button variant="secondary" disabled={isBusy || !printable} onClick={() => setDialog('pdf')}>
        {texts.savePdf}
      </Button>
      {children}
      {printable && dialog === 'print' && <PrintDialog title={title} rendered={printable} onClose={close} />}
      {printable && dialog === 'pdf' && (
        <ConfirmDialog
          title={texts.savePdf}
          body={texts.pdfWarning}
          confirmLabel={texts.savePdf}
          variant="primary"
          onConfirm={() => savePdf(title, printable)}
          onClose={close}
        />
      )}
    </div>
  );
}
