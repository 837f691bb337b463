import { isAsked, type TemplateField } from '@qor/core/template-fields';
import type { RenderedPages, ValueMark } from '@qor/office/page-model';
import { memo, useMemo, useState } from 'react';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { Icon } from '../../../ui/icon';
import { Modal } from '../../../ui/modal';
import { PageViewer, type PageViewerItem } from '../../../ui/pages/page-viewer';
import { RenderWarnings } from '../../../ui/pages/render-warnings';
import { PrintButtons } from '../../../ui/printing/print-buttons';
import { SegmentedControl } from '../../../ui/segmented-control';

const texts = uiTexts.template;

type Scope = keyof typeof texts.scopes;
const SCOPES = Object.entries(texts.scopes) as [Scope, string][];

interface GeneratePreviewProps {
  /** Names print jobs and PDF files. */
  title: string;
  rendered: RenderedPages;
  /** The one that is being filled. */
  sheet: string | undefined;
  fields: readonly TemplateField[];
  /** Of the entry that has the focus. */
  activeKey: string | null;
  onPick(key: string): void;
}

/** The document as it would be made, with a mark over every value that leads to its entry. */
export const GeneratePreview = memo(function GeneratePreview(props: GeneratePreviewProps) {
  const { title, rendered, sheet, fields, activeKey, onPick } = props;
  const { pages, images, marks } = rendered;
  const [scope, setScope] = useState<Scope>('sheet');
  const [isFullScreen, setIsFullScreen] = useState(false);
  const hasSheets = new Set(pages.map((page) => page.sheet)).size > 1;
  const forms = useMemo(() => new Set(fields.map((field) => field.sheet)), [fields]);

  const items = useMemo(() => {
    const all = pages.map(
      (page, index): PageViewerItem => ({ page, index, title: hasSheets ? page.sheet : null }),
    );
    // What only calculates from the forms shows what comes of each.
    const own = all.filter(({ page }) => page.sheet === sheet || !forms.has(page.sheet ?? ''));
    return hasSheets && scope === 'sheet' && own.length > 0 ? own : all;
  }, [pages, hasSheets, scope, sheet, forms]);
  const labelled = useMemo(() => labelledMarks(marks ?? [], fields).sort(widestFirst), [marks, fields]);

  function pick(key: string): void {
    setIsFullScreen(false);
    onPick(key);
  }

  const viewer = {
    items,
    images,
    overlay: (index: number) => (
      <ValueMarkOverlay
        marks={labelled.filter(({ page }) => page === index)}
        activeKey={activeKey}
        onPick={pick}
      />
    ),
    actions: forms.size > 1 && (
      <SegmentedControl<Scope> label={texts.preview} items={SCOPES} value={scope} onChange={setScope} />
    ),
  };
  return (
    <>
      <PrintButtons title={title} rendered={rendered}>
        <Button variant="secondary" onClick={() => setIsFullScreen(true)}>
          <Icon name="expand" />
          {texts.fullPreview}
        </Button>
      </PrintButtons>
      <RenderWarnings rendered={rendered} />
      <PageViewer {...viewer} shown={activeKey} />
      {isFullScreen && (
        <Modal
          title={title}
          placement="full"
          style={{ width: '95vw' }}
          onClose={() => setIsFullScreen(false)}
        >
          <div className="pages-dialog">
            <PageViewer {...viewer} start="page" />
          </div>
        </Modal>
      )}
    </>
  );
});

interface LabelledMark extends ValueMark {
  label: string;
}

/** The marks of asked fields. Those of a list are named with their line, also on the first. */
function labelledMarks(marks: readonly ValueMark[], fields: readonly TemplateField[]): LabelledMark[] {
  const asked = new Map(fields.filter(isAsked).map((field) => [field.id, field]));
  return marks.flatMap((mark) => {
    const [id = '', line] = mark.key.split(':');
    const field = asked.get(id);
    if (!field) return [];
    return {
      ...mark,
      label: field.isRepeated ? `${field.label} (${texts.list.line(Number(line) + 1)})` : field.label,
    };
  });
}

/** The mark of an empty value covers a whole line of its paragraph: the others on that line must lie above it. */
function widestFirst(one: ValueMark, other: ValueMark): number {
  return (other.rects[0]?.width ?? 0) - (one.rects[0]?.width ?? 0);
}

function ValueMarkOverlay({
  marks,
  activeKey,
  onPick,
}: { marks: readonly LabelledMark[] } & Pick<GeneratePreviewProps, 'activeKey' | 'onPick'>) {
  return marks.map(({ key, label, rects }) => (
    // biome-ignore lint/a11y/noStaticElementInteractions: a short way for the pointer; keys reach the entry in the form
    <g
      key={key}
      className="value-mark"
      data-mark={key}
      aria-current={key === activeKey || undefined}
      onClick={() => onPick(key)}
    >
      <title>{label}</title>
      {rects.map((rect) => (
        <rect key={`${rect.x} ${rect.y}`} rx={1} {...rect} />
      ))}
    </g>
  ));
}
