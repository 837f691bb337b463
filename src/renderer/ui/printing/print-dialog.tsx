/*
 * Lets the user set up a print of given pages, shows the resulting sheets and sends them to the
 * printer. The printers and their remembered options are loaded first; then the form derives its
 * sheets anew on each render from the page range and the options. The preview and the print job
 * use these same sheets, so what is shown is what is sent. The dialog closes itself only after a
 * job that went through.
 */
import { DEFAULT_PRINT_OPTIONS, type PrintOptions } from '@qor/core/print-options';
import { parsePageRanges, sheetSize } from '@qor/core/printing';
import { POINTS_PER_MM } from '@qor/core/units';
import { type FormEvent, Fragment, useState } from 'react';
import './printing.css';
import type { PrintSetup } from '../../../shared/records/printing';
import { ipcClient } from '../../client/ipc-client';
import type { PlacedPage } from '../../client/placed-page';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../button';
import { Checkbox } from '../checkbox';
import { classes } from '../classes';
import { Field } from '../field';
import { FormError } from '../form-error';
import { IconButton } from '../icon-button';
import { Select, TextInput } from '../inputs';
import { Modal } from '../modal';
import { type PageImages, SheetSvg } from '../pages/page-svg';
import { QueryView } from '../query-view';
import { Skeleton } from '../skeleton';
import { type Printable, placePages, usePrinting } from './print-job';
import { CalibrationSettings, PaperSettings } from './print-options';
import { testPage } from './test-page';

/**
 * Checked in the form's own code as well as given to the input, because `noValidate` switches off
 * the browser's check of `max`.
 */
const MAX_COPIES = 99;
const MAX_RANGE_LENGTH = 100;
/**
 * Stands for no printer in particular. It counts as present whatever the list of printers holds,
 * which makes it the fallback.
 */
const DEFAULT_PRINTER = '';
/**
 * Limits the height of the preview by way of its width: a sheet of 600 by 800 points has the ratio
 * 0.75 and so becomes at most 46.5vh wide.
 */
const PREVIEW_HEIGHT = '62vh';

const texts = uiTexts.pages.dialog;

interface PrintDialogProps {
  title: string;
  /** At least one page. */
  rendered: Printable;
  onClose(): void;
}

/**
 * The form is a component of its own because its state takes its first values from the loaded
 * setup, which must be there when it mounts.
 */
export function PrintDialog(props: PrintDialogProps) {
  const setup = useQuery(() => ipcClient.print.setup(), 'print');
  return (
    <Modal title={texts.title} width={1080} onClose={props.onClose}>
      <QueryView query={setup} skeleton={<Skeleton style={{ height: '60vh' }} />}>
        {(data) => <PrintForm {...props} setup={data} />}
      </QueryView>
    </Modal>
  );
}

/** The chosen printer and its options; at first the printer that was used last and is still there. */
function usePrinterChoice({ printers, remembered }: PrintSetup) {
  // A printer without remembered options starts with the defaults.
  const optionsOf = (printer: string) =>
    remembered.find(({ name }) => name === printer)?.options ?? DEFAULT_PRINT_OPTIONS;
  // Runs only on mount, so a setup that is loaded again does not change a choice already made. If
  // A and B are remembered in this order and only B is still listed, B is chosen with its options.
  const [choice, setChoice] = useState(() => {
    const isThere = (printer: string) =>
      printer === DEFAULT_PRINTER || printers.some(({ name }) => name === printer);
    const printer = remembered.find(({ name }) => isThere(name))?.name ?? DEFAULT_PRINTER;
    // `edition` counts how often the options were replaced as a whole: the fields then forget what was typed.
    return { printer, options: optionsOf(printer), edition: 0 };
  });
  // For changes that come from outside the number fields. The new edition is the key of the
  // settings, so they mount again and show the new numbers.
  const replace = (printer: string, options: PrintOptions) =>
    setChoice({ printer, options, edition: choice.edition + 1 });
  return {
    ...choice,
    choosePrinter: (printer: string) => replace(printer, optionsOf(printer)),
    reset: () => replace(choice.printer, DEFAULT_PRINT_OPTIONS),
    // Leaves the edition alone: a new one would mount the field again during typing, and a typed
    // "1.0" would turn into "1" under the cursor.
    change: (change: Partial<PrintOptions>) =>
      setChoice({ ...choice, options: { ...choice.options, ...change } }),
  };
}

function PrintForm({
  title,
  rendered: { pages, images },
  setup,
  onClose,
}: PrintDialogProps & { setup: PrintSetup }) {
  const { isBusy, print } = usePrinting();
  const { printer, options, edition, choosePrinter, reset, change } = usePrinterChoice(setup);
  // Kept as text so that the field can be empty for a moment while a new number is typed.
  const [copiesText, setCopiesText] = useState('1');
  const [isCollated, setIsCollated] = useState(true);
  const [range, setRange] = useState('');

  // Indexes into `pages`, counted from zero, or null for a range that cannot be used.
  const chosen = parsePageRanges(range, pages.length);
  // With an unusable range the first page stands in, as the preview needs a sheet to show; it is
  // not printed, since `canPrint` is false then. The size of all sheets follows the first chosen
  // page, not the first page of the document.
  const sheets = placePages(
    (chosen ?? [0]).map((index) => pages[index]!),
    options,
  );
  const copies = Number(copiesText);
  // An empty field becomes 0 and fails the lower bound; "1.5" fails as no integer, and "100" is
  // over the limit.
  const areCopiesValid = Number.isInteger(copies) && copies >= 1 && copies <= MAX_COPIES;
  const hasPrinters = setup.printers.length > 0;
  // Both print buttons and the submit handler go by this one condition. The test page does not: it
  // needs neither a valid range nor a valid number of copies.
  const canPrint = !isBusy && chosen !== null && areCopiesValid && hasPrinters;

  async function send(withSystemDialog: boolean): Promise<void> {
    // A job that failed or was cancelled gives false, and the dialog stays open with everything as
    // it was set.
    if (await print(title, sheets, images, { printer, copies, isCollated, options, withSystemDialog }))
      onClose();
  }

  function submit(event: FormEvent): void {
    event.preventDefault();
    // The dialog may be drawn inside the form of a screen.
    event.stopPropagation();
    if (canPrint) void send(false);
  }

  // Prints one sheet with the options as they are now, so that a changed shift can be tried at
  // once. The dialog stays open for the next attempt.
  function printTestPage(): void {
    // The same upright options choose the size, place the page and go to the printer, so the three
    // agree even when landscape is set in the form.
    const upright: PrintOptions = { ...options, orientation: 'portrait' };
    const sheet = placePages([testPage(sheetSize(upright, pages[0]!))], upright);
    void print(
      texts.testTitle,
      sheet,
      {},
      { printer, copies: 1, isCollated, options: upright, withSystemDialog: false },
    );
  }

  return (
    <div className="print-dialog">
      {/* The browser's own check would refuse a shift of 0.3 mm because the arrows step by 0.5. */}
      <form className="print-form" noValidate onSubmit={submit}>
        <div className="print-form__fields">
          <Field label={texts.printer}>
            <Select value={printer} onChange={({ target }) => choosePrinter(target.value)}>
              <option value={DEFAULT_PRINTER}>{texts.defaultPrinter}</option>
              {setup.printers.map(({ name, displayName }) => (
                <option key={name} value={name}>
                  {displayName}
                </option>
              ))}
            </Select>
          </Field>
          <FormError error={hasPrinters ? null : texts.noPrinters} />
          <div className="print-form__row print-form__row--range">
            <Field label={texts.copies}>
              <TextInput
                type="number"
                min={1}
                max={MAX_COPIES}
                value={copiesText}
                aria-invalid={!areCopiesValid}
                onChange={({ target }) => setCopiesText(target.value)}
              />
            </Field>
            <Field label={texts.range}>
              <TextInput
                maxLength={MAX_RANGE_LENGTH}
                placeholder={texts.rangePlaceholder}
                value={range}
                aria-invalid={!chosen}
                onChange={({ target }) => setRange(target.value)}
              />
            </Field>
          </div>
          <FormError error={chosen ? null : texts.rangeInvalid(pages.length)} />
          <Fragment key={edition}>
            <PaperSettings options={options} onChange={change} />
            <div className="print-form__row">
              <Checkbox
                label={texts.color}
                checked={options.isColor}
                onChange={({ target }) => change({ isColor: target.checked })}
              />
              {copies > 1 && (
                <Checkbox
                  label={texts.collate}
                  checked={isCollated}
                  onChange={({ target }) => setIsCollated(target.checked)}
                />
              )}
            </div>
            <CalibrationSettings
              options={options}
              onChange={change}
              onTest={printTestPage}
              isBusy={isBusy || !hasPrinters}
            />
          </Fragment>
        </div>
        <div className="print-form__buttons">
          <Button type="submit" disabled={!canPrint}>
            {isBusy ? uiTexts.pages.busy : texts.print}
          </Button>
          <Button variant="secondary" disabled={!canPrint} onClick={() => send(true)}>
            {texts.system}
          </Button>
          <Button variant="ghost" onClick={reset}>
            {texts.reset}
          </Button>
        </div>
      </form>
      <SheetPreview sheets={sheets} images={images} options={options} />
    </div>
  );
}

interface SheetPreviewProps {
  /** At least one. */
  sheets: readonly PlacedPage[];
  images: PageImages;
  options: PrintOptions;
}

/**
 * Describes one sheet in words: its size in whole millimetres and the scale of the page on it.
 */
function summaryOf({ sheet, placement }: PlacedPage): string {
  const millimetres = (points: number) => Math.round(points / POINTS_PER_MM);
  // Rounded to a tenth of a percent: a scale of 0.9567 gives 956.7, then 957, and is shown as
  // 95.7.
  const percent = Math.round(placement.scale * 1000) / 10;
  const summary = texts.summary(millimetres(sheet.width), millimetres(sheet.height), percent);
  return placement.isTurned ? `${summary}, ${texts.turned}` : summary;
}

function SheetPreview({ sheets, images, options }: SheetPreviewProps) {
  const [wanted, setWanted] = useState(0);
  const last = sheets.length - 1;
  // The range can shrink while a later sheet is shown. With `wanted` at 7 and 3 sheets left, the
  // index is 2; if the range grows again, sheet 7 comes back. The step buttons count from this
  // index and not from `wanted`, so a step back from there leads to 1.
  const index = Math.min(wanted, last);
  const item = sheets[index]!;
  const { width, height } = item.sheet;
  // The preview is drawn in points, but the option is in millimetres. The dashed frame made from
  // it belongs to the preview alone. Its width and height stop at zero because a margin over half
  // the sheet would make them negative, which SVG does not allow.
  const margin = options.margin * POINTS_PER_MM;
  const position = texts.sheet(index + 1, sheets.length);
  return (
    <div className="sheet-preview">
      <div className="sheet-preview__desk">
        <SheetSvg
          item={item}
          images={images}
          label={position}
          className={classes('paper', !options.isColor && 'sheet-preview__grey')}
          style={{ width: `min(100%, ${PREVIEW_HEIGHT} * ${width / height}, 100cqh * ${width / height})` }}
        >
          {margin > 0 && (
            <rect
              x={margin}
              y={margin}
              width={Math.max(0, width - 2 * margin)}
              height={Math.max(0, height - 2 * margin)}
              fill="none"
              stroke="#2a6fd6"
              strokeDasharray="6 4"
            />
          )}
        </SheetSvg>
      </div>
      <div className="sheet-preview__steps">
        <IconButton
          icon="left"
          label={texts.previous}
          disabled={index === 0}
          onClick={() => setWanted(index - 1)}
        />
        <span className="figures">{position}</span>
        <IconButton
          icon="right"
          label={texts.next}
          disabled={index === last}
          onClick={() => setWanted(index + 1)}
        />
        <span className="muted small">{summaryOf(item)}</span>
      </div>
      <FormError error={sheets.some(({ placement }) => placement.isCut) ? texts.cut : null} />
    </div>
  );
}
