import type { FileWarnings, RenderedPages } from '@qor/office/page-model';
import './pages.css';
import { entryOf } from '../../texts/entry-of';
import { uiTexts } from '../../texts/ui-texts';

interface RenderWarningsProps {
  /** Pages, or a file that was saved without a look at them. */
  rendered: FileWarnings & Partial<Pick<RenderedPages, 'missingFonts'>>;
  /** Says what it is that lacks something. */
  intro?: string;
}

/** One line on what a file lacks or its pages show only approximately, and one on the marks that nothing fills; or nothing. */
export function RenderWarnings({ rendered, intro = uiTexts.pages.limits }: RenderWarningsProps) {
  const { warnings, warningPlaces, missingFonts: fonts = [], unfilledMarks = [] } = rendered;
  const limits = warnings
    .filter((code) => code !== 'missingFonts' && code !== 'listClearedLines')
    .map((code) => {
      const text = entryOf(uiTexts.template.warnings, code) ?? code;
      const places = warningPlaces?.[code];
      return places ? `${text}: ${uiTexts.pages.warningPlaces(code, places)}` : text;
    });
  const cleared = warningPlaces?.listClearedLines ?? [];
  return (
    <>
      {limits.length + cleared.length + fonts.length > 0 && (
        <p className="page-warning">
          {limits.length > 0 && `${intro} ${limits.join('; ')}. `}
          {cleared.length > 0 && uiTexts.pages.clearedLines(cleared.join('; '))}
          {fonts.length > 0 && uiTexts.pages.missingFonts(fonts.join(', '))}
        </p>
      )}
      {unfilledMarks.length > 0 && (
        <p className="page-warning">{uiTexts.template.unfilledMarks(unfilledMarks)}</p>
      )}
    </>
  );
}
