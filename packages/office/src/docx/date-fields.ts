import type { XmlElement } from '../xml';
import { readParagraph, replaceCharacters } from './characters';
import { dateInFormat, formatOfField } from './field-formats';
import type { WordField } from './fields';
import { rangesIn } from './form-places';

/* Fields that show a day, such as the date line of a letter form. Word writes another one each time it opens the letter. */

const DATE_FIELD = /^\s*(?:DATE|TIME|CREATEDATE|SAVEDATE)\b/i;
const FORMULA = /^\s*=/;
/** What a field without a format shows on a Vietnamese computer. */
const DEFAULT_FORMAT = 'dd/MM/yyyy';

/**
 * Turns the date fields of a paragraph into text that shows `date`. Answers whether it also has a formula, which Word works
 * out anew only when somebody asks it to.
 */
export function writeDateFields(paragraph: XmlElement, date: Date): boolean {
  const { items, fields } = readParagraph(paragraph);
  const isDate = ({ instruction, isClosed }: WordField) => isClosed && DATE_FIELD.test(instruction);
  if (fields.some(isDate)) {
    const shown = rangesIn(items, ({ field }) => (field && isDate(field) ? field : undefined));
    for (const [field, { start, end }] of [...shown].reverse()) {
      const { run } = items.find((item) => item.field === field)!;
      const { date: format = DEFAULT_FORMAT, isEnglish } = formatOfField(field, run);
      replaceCharacters(paragraph, start, end, dateInFormat(format, date, isEnglish));
    }
  }
  return fields.some(({ instruction }) => FORMULA.test(instruction));
}
